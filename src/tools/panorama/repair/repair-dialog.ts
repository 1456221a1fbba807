/*
 * Shows a panorama before and after its seam is evened out, and saves a repaired copy beside the
 * tool card. Opening reads the original and asks for the state of the local runtime; after that
 * everything lives in the closure of `openOn`, where `doing` holds back other jobs and `draw`
 * renders each change. Seams are repaired in the panorama worker, on request from here, while the
 * poles are handed to `repairPoles`, whose ending decides whether the dialog closes. The source
 * node stays as it is, since a saved seam repair becomes a new node.
 */
import './repair-dialog.css';
import { html, nothing } from 'lit-html';
import { choice } from '../../../canvas/editing/controls/choice';
import { addToCapture, beginCreationCapture, commitCreationCapture } from '../../../canvas/editing/history/creation';
import { addImage } from '../../../canvas/kinds/image/add-image';
import { cardWidth } from '../../../canvas/kinds/image/image-node';
import { afterMutation } from '../../../canvas/stage/after-mutation';
import { NODE_CARD_H } from '../../../canvas/stage/constants';
import { mediaOutputDataURL, shownPicture } from '../../../canvas/stage/media/outputs';
import { cancelNodeWork, followNodeWork, workOn } from '../../../canvas/stage/node-work/node-work';
import { type ProjectScope, projectScope } from '../../../canvas/stage/project-scope';
import { say } from '../../../canvas/stage/say';
import { failureText } from '../../../contract/plain';
import { request } from '../../../desktop/seam';
import { hasKey } from '../../../generation/controls/ask-for-key';
import type { ErrorNode } from '../../../orders/failed/error-node';
import { readImageSize } from '../../../providers/pictures/upload';
import { askAppConfirm, closeButton, openDialog } from '../../../shell/dialogs';
import { lasting } from '../../../shell/lasting-work';
import type { ToolNode } from '../../tool-node';
import { sourceOf } from '../../tool-source';
import type { SeamMode } from './even-seam';
import { type PanoramaRepairOption, panoramaRepairOptions, workflowOption } from './options';
import { inPanoramaWorker } from './panorama-worker';
import { describeRepaired, placeOfRepaired } from './results';
import { isExactPanorama, type Panorama, repairPoles } from './run-poles';
import { openPanoramaRunningHubConfig } from './workflow-dialog';

/** Of a preview, in pixels. */
const PREVIEW = 1200;

/**
 * `label` goes into the name of the saved node and of its file, `save` onto the button that saves
 * in this mode.
 */
const SEAMS: Readonly<Record<SeamMode, { label: string; save: string }>> = {
  quick: { label: '快速接缝', save: '保存接缝修复' },
  advanced: { label: '高级接缝', save: '保存高级接缝修复' },
};

/** Those whose panorama is being read: a second press opens no second dialog. */
const opening = new Set<ToolNode>();

/** Lets the user repair the panorama that is connected to a card. `again` is the card of an earlier try that has failed. */
export async function openPanoramaRepair(card: ToolNode, again?: ErrorNode): Promise<void> {
  const scope = projectScope();
  if (card.vdToolKind !== 'panorama' || !scope || opening.has(card)) return;
  // Noted before the first await, since a second press can come as soon as this function yields.
  opening.add(card);
  try {
    // Without an answer about the local runtime the dialog still opens, with null for its state. A
    // panorama that cannot be read ends in the message below.
    const [panorama, local] = await Promise.all([readPanorama(card), request('local-lama:status').catch(() => null)]);
    // Reading takes time, and the project may have been left meanwhile.
    if (scope.isOpen()) openOn(scope, card, panorama, { offered: panoramaRepairOptions(local), again });
  } catch (failure) {
    say(failureText(failure), true);
  } finally {
    opening.delete(card);
  }
}

async function readPanorama(card: ToolNode): Promise<Panorama> {
  const source = sourceOf(card);
  if (!source) throw new Error('全景图来源已不存在');
  const picture = shownPicture(source);
  // A failed read and an empty address end in the same message.
  const address = await mediaOutputDataURL(source).catch(() => '');
  if (!address) throw new Error('无法读取全景原图');
  const size = await readImageSize(address);
  if (!size) throw new Error('全景图加载失败：图片解码失败');
  return { from: source, picture, address, size: { width: size.w, height: size.h } };
}

interface Repairing {
  offered: PanoramaRepairOption[];
  again?: ErrorNode;
}

function openOn(scope: ProjectScope, card: ToolNode, panorama: Panorama, { offered, again }: Repairing): void {
  const { address, size } = panorama;
  // Needed for the poles alone: in another shape the seam can still be evened out and saved.
  const isExact = isExactPanorama(size);
  let options = offered;
  // Undefined when nothing is offered; then the list is locked and the repair of the poles
  // disabled.
  let chosen = options[0];
  // What saving will write. It turns to `advanced` once that preview has succeeded, and nothing
  // here turns it back.
  let mode: SeamMode = 'quick';
  let status = '';
  /** What is being done here, which nothing else may disturb. */
  let doing: 'blend' | 'save' | 'poles' | null = null;
  let isCancelling = false;

  // Reads the variables above afresh at each call. lit-html touches only the parts that differ, so
  // both canvases keep their pixels when words or buttons change.
  const content = () => {
    const isPainting = doing === 'poles';
    return html`
        <h2>全景修复</h2>
        ${closeButton(leave)}
        <p>接缝和球面几何在本机处理；智能修复只上传上下极点小块，不上传完整全景。</p>
        ${isExact ? nothing : html`<p class="warning">当前图片不是标准 2:1 等距柱状全景，智能极点修复不可用，接缝校正也可能受限。</p>`}
        <div class="comparison">
          <figure><canvas data-view="before"></canvas><figcaption>处理前</figcaption></figure>
          <figure><canvas data-view="after"></canvas><figcaption>接缝修复预览</figcaption></figure>
        </div>
        <p>本地快速/高级模式只校正水平接缝，不修改上下极点。智能修复会投影极点小图并局部补全；完整全景不会离开本机。</p>
        <p class="status-line" role="status">${isPainting ? (workOn(card)?.words ?? '') : status}</p>
        <footer>
          ${choice({
            name: '修复引擎与模型',
            tip: options.length ? '修复引擎与模型' : '请先配置生图 API',
            options: options.map((option) => ({ value: keyOf(option), label: option.label })),
            value: chosen ? keyOf(chosen) : '',
            isLocked: !options.length || !!doing,
            choose: (value) => draw(() => (chosen = options.find((option) => keyOf(option) === value))),
          })}
          ${chosen?.engineId === 'runninghub-workflow' ? button('工作流设置', setUpWorkflow) : nothing}
          ${isPainting ? button('取消', cancel, { isOff: isCancelling }) : nothing}
          ${button('高级接缝融合', blend, { isOff: !!doing })}
          ${button(SEAMS[mode].save, save, { isOff: !!doing, isMain: true })}
          ${button(isPainting ? 'AI 修复中…' : '智能修复', repair, { isOff: !chosen || !isExact || !!doing })}
        </footer>
    `;
  };
  // Backdrop, Escape and the close button all lead to `leave`, so none of them skips the question
  // about a running repair.
  const dialog = openDialog({ width: 960, content: content(), onBackdrop: leave, onEscape: leave });
  dialog.element.classList.add('panorama-repair');
  let isOpen = true;
  // The words about the work are kept outside the dialog, so each report on this card has to
  // redraw it, until `close` stops following.
  const unfollow = followNodeWork((work) => work.nodeId === card.vdId && draw());
  // `show` looks for its canvas in the dialog, which therefore has to be open by now.
  void show('before');
  void show('after', mode);

  // Makes the change even after closing, but renders only while the dialog is open, so a job that
  // ends late can call it freely. What `change` returns is ignored, which lets callers pass bare
  // assignments.
  function draw(change = (): unknown => undefined): void {
    change();
    if (isOpen) dialog.update(content());
  }

  // A second call does nothing: `save` may finish, and close, after the user has already left.
  function close(): void {
    if (!isOpen) return;
    isOpen = false;
    unfollow();
    dialog.close();
  }

  async function show(view: 'before' | 'after', evened?: SeamMode): Promise<void> {
    const bitmap = await inPanoramaWorker('preview', { address, mode: evened, edge: PREVIEW });
    const canvas = dialog.element.querySelector<HTMLCanvasElement>(`[data-view="${view}"]`);
    // Setting the size also clears a canvas, so it has to come before the drawing.
    if (canvas) Object.assign(canvas, { width: bitmap.width, height: bitmap.height });
    canvas?.getContext('2d')?.drawImage(bitmap, 0, 0);
    bitmap.close();
  }

  /** What a service does is paid for. */
  async function leave(): Promise<void> {
    if (doing === 'poles') {
      const question = { title: '取消智能修复？', message: '修复还在进行，关闭会取消它。已经提交的任务可能仍会计费。' };
      if (!(await askAppConfirm({ ...question, confirmLabel: '取消修复并关闭' }))) return;
      // The repair may have ended while the question was open, and then there is nothing left to
      // cancel.
      if (doing === 'poles') cancelNodeWork(card.vdId);
    }
    close();
  }

  async function blend(): Promise<void> {
    draw(() => ([doing, status] = ['blend', '正在进行高级接缝融合…']));
    try {
      await show('after', 'advanced');
      // Comes after the await, so that a failure leaves `mode` and the save button as they were.
      [mode, status] = ['advanced', '高级接缝修复预览已更新'];
    } catch (failure) {
      status = '';
      say(`高级接缝融合失败：${failureText(failure)}`, true);
    }
    draw(() => (doing = null));
  }

  async function save(): Promise<void> {
    draw(() => ([doing, status] = ['save', '正在保存…']));
    try {
      await lasting({ scope, running: 1, job: '全景修复' }, savePanoramaRepairResult(scope, card, panorama, mode));
      close();
    } catch (failure) {
      say(`全景快速修复失败：${failureText(failure)}`, true);
      draw(() => ([doing, status] = [null, '']));
    }
  }

  async function setUpWorkflow(): Promise<void> {
    if (!(await openPanoramaRunningHubConfig())) return;
    const set = workflowOption();
    const isListed = options.some(({ engineId }) => engineId === set.engineId);
    // An option that is already listed is swapped in place, as its model may have changed, and its
    // key with it. A new one goes first.
    options = isListed ? options.map((each) => (each.engineId === set.engineId ? set : each)) : [set, ...options];
    draw(() => (chosen = set));
    if (!hasKey('runninghub')) say('工作流已保存，还需在设置中填写 RunningHub API Key', true);
  }

  async function repair(): Promise<void> {
    if (!chosen || doing) return;
    draw(() => ([doing, isCancelling] = ['poles', false]));
    const { ending, message } = await repairPoles(card, panorama, chosen, again);
    // Cleared before closing or drawing, so that the buttons work again. Endings other than the
    // two below keep the dialog open, with their message, for another try.
    doing = null;
    if (ending === 'made' || ending === 'waiting') close();
    else draw(() => (status = message));
  }

  // Only asks for the end: `doing` stays `poles` until `repairPoles` returns, and the disabled
  // button keeps a second request from being made meanwhile.
  function cancel(): void {
    draw(() => (isCancelling = true));
    cancelNodeWork(card.vdId);
  }
}

/** Puts a panorama with its seam evened out beside its tool. */
async function savePanoramaRepairResult(
  scope: ProjectScope,
  card: ToolNode,
  { from, address, size }: Panorama,
  mode: SeamMode,
): Promise<void> {
  const label = `全景修复 · ${SEAMS[mode].label}`;
  const capture = beginCreationCapture();
  // The width follows from the shape of the panorama and the height is fixed, so the place is
  // found before the repaired picture exists.
  const at = placeOfRepaired(card, { width: cardWidth(size.width, size.height), height: NODE_CARD_H });
  const repaired = await inPanoramaWorker('repairSeam', { address, mode });
  const file = new File([repaired], `${label}.png`, { type: repaired.type });
  const { node } = await addImage(scope, file, () => ({ ...describeRepaired(card, from, label), ...at }));
  // Only with a node is there something for undo to take back. Without one, the message names the
  // project.
  if (node) {
    addToCapture(capture, node);
    commitCreationCapture(capture, '全景修复');
    afterMutation(`${label}已生成`);
  } else say(`「${scope.project.name}」${label}已生成`);
}

/**
 * An engine can come with different models, so both make the key. As text it also finds an option
 * that `setUpWorkflow` has replaced by a new object.
 */
function keyOf({ engineId, model }: PanoramaRepairOption): string {
  return `${engineId}\t${model}`;
}

/**
 * Nothing awaits what `press` returns, so `blend` and `save` turn failures into messages
 * themselves.
 */
function button(text: string, press: () => unknown, { isOff = false, isMain = false } = {}) {
  return html`<button class=${isMain ? 'button primary' : 'button'} type="button" ?disabled=${isOff} @click=${press}>${text}</button>`;
}
