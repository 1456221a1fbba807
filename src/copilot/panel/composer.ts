/*
 * Renders the lower part of the assistant's panel: chips for the context pictures, the text field,
 * the menus for adding pictures and choosing a mode, and the send button. A template is made from
 * the state at the time of the call, so a change shows once it is drawn again. The field keeps its
 * own text; the handlers find it by its id. Enter and the send button both end in sendInput, which
 * decides between sending, stopping and refusing.
 */
import './composer.css';
import { html, type TemplateResult } from 'lit-html';
import { selectedPictures } from '../../canvas/editing/selection/selected-media';
import type { ImageNode } from '../../canvas/kinds/image/image-node';
import { bringPictures } from '../../canvas/kinds/image/import/batch';
import { choosePictures } from '../../canvas/kinds/image/import/choosing';
import { incomingFile } from '../../canvas/stage/media/new-pictures';
import { nodeById } from '../../canvas/stage/node-list';
import { say } from '../../canvas/stage/say';
import { focusCanvasNode } from '../../canvas/stage/view/fitting';
import { clamp } from '../../contract/numbers';
import { loadVisionConfig, SET_UP_VISION } from '../../providers/vision';
import { guarded } from '../../shell/guarded';
import { icon } from '../../shell/icons';
import { repeat } from '../../shell/repeat';
import { joined, placeNumber } from '../../shell/texts';
import {
  addPictures,
  type CopilotAttachment,
  clearPictures,
  contextPictures,
  isContextLocked,
  removePicture,
} from '../context/image-context';
import { currentSession, type Session } from '../conversation/sessions';
import { WAIT_FOR_RUN } from './history';
import { COPILOT_MODE_LABELS, type CopilotMode, copilotMode, setCopilotMode } from './modes';
import { togglePopup } from './popup';
import { send, stopByWords } from './send';

const NO_MODEL = `请先在设置 → 引擎${SET_UP_VISION}`;

/** What goes along with a request, the field for it, and what becomes of it. */
export function composer(session: Session | null, redraw: () => void): TemplateResult {
  const pictures = contextPictures();
  // Disables the button alone. Enter still reaches sendInput during a run, which is how words that
  // stop the run get through.
  const isBusy = session?.isBusy ?? false;
  const model = loadVisionConfig()?.label;
  const mode = copilotMode();
  return html`
    <div id="copilot-attachments" class=${pictures.length ? '' : 'hidden'} role="list" aria-label="图片上下文">
      ${repeat(pictures, ({ id }) => id, chip)}
    </div>
    <textarea
      id="copilot-input"
      rows="1"
      placeholder="描述你想完成的设计任务…"
      aria-label="描述你想完成的设计任务"
      @input=${fitInput}
      @keydown=${sendOnEnter}
    ></textarea>
    <div class="copilot-tools">
      <button id="copilot-add" class="icon-button" type="button" title="添加上下文" aria-label="添加上下文" aria-haspopup="menu" @click=${openAdding}>${icon('add', 18)}</button>
      <button id="copilot-mode-btn" class="button quiet" type="button" title="执行权限" aria-haspopup="menu" @click=${(event: MouseEvent) => openModes(event, redraw)}>
        <span id="copilot-mode-label">${COPILOT_MODE_LABELS[mode]}</span>${icon('chevronDown', 13)}
      </button>
      <span id="copilot-model" title=${model ?? NO_MODEL}>${model ?? '未配置对话模型'}</span>
      <button id="copilot-send" class="icon-button" type="button" title="发送" aria-label="发送" ?disabled=${isBusy} @click=${sendInput}>${icon('up', 17)}</button>
    </div>
  `;
}

/** Puts a request into the field, to be sent or changed. */
export function suggestRequest(request: string): void {
  const field = input();
  if (!field) return;
  // Setting the value from code fires no input event, so the height has to be fitted by hand
  // afterwards.
  field.value = request;
  fitInput();
  field.focus();
}

export function input(): HTMLTextAreaElement | null {
  return document.querySelector<HTMLTextAreaElement>('#copilot-input');
}

function chip({ id, label, room, resultIndex, thumbnail }: CopilotAttachment, index: number): TemplateResult {
  const look = () => {
    const node = nodeById(id);
    if (node) focusCanvasNode(node);
  };
  // Most photographs are called by their rooms.
  const rooms = room.split(' ').filter((each) => !label.includes(each));
  // A room that the label already contains is not said twice: with the label 客厅.jpg and the rooms
  // 客厅 餐厅, only 餐厅 is added. Result index 0 is shown as 1.
  const name = joined(label, rooms.join(' '), `机位/结果 ${resultIndex + 1}`);
  return html`
    <div class="copilot-chip" role="listitem">
      <button type="button" title=${name} aria-label=${name} @click=${look}>
        ${thumbnail ? html`<img src=${thumbnail} alt="" />` : '图'}<small>${placeNumber(index)}</small>
      </button>
      <button class="remove" type="button" title="移除" aria-label=${`移除 ${name}`} @click=${() => removePicture(id)}>${icon('close', 10)}</button>
    </div>
  `;
}

/** As high as what is written, within limits. */
function fitInput(): void {
  const field = input();
  if (!field) return;
  // scrollHeight is never less than the height the field has, so without this reset it would grow
  // but not shrink again. A scrollHeight of 200 then gives 132px, and one of 20 gives 46px.
  field.style.height = 'auto';
  field.style.height = `${clamp(field.scrollHeight, 46, 132)}px`;
}

function sendOnEnter(event: KeyboardEvent): void {
  // Shift and Enter make a new line, and during composition Enter belongs to the input method,
  // which takes a candidate with it.
  if (event.key !== 'Enter' || event.shiftKey || event.isComposing) return;
  event.preventDefault();
  // A key held down sends once; its repeats are still kept from adding line breaks, as the default
  // is prevented before.
  if (!event.repeat) sendInput();
}

/** The next request can be written during a run: a field that is not written to would leave the keys to the canvas. */
function sendInput(): void {
  const [session, field] = [currentSession(), input()];
  if (!session || !field?.value.trim()) return;
  const request = field.value;
  // stopByWords is asked only during a run. Where it does not take the request for a stop, the
  // text stays in the field, so that nothing written is lost.
  if (session.isBusy && !stopByWords(session, request)) {
    say(WAIT_FOR_RUN, true);
    return;
  }
  field.value = '';
  fitInput();
  // While the session is still busy here, the words have served as a stop and are not sent as a
  // request as well.
  if (!session.isBusy) void guarded(() => send(session, request));
}

function openAdding({ currentTarget }: MouseEvent): void {
  togglePopup(currentTarget as HTMLElement, {
    id: 'copilot-add-menu',
    label: '添加上下文',
    side: 'above',
    entries: [
      { label: '从当前选择添加', run: addFromSelection },
      { label: '上传图片到画布', run: () => guarded(uploadImages) },
      { label: '清空上下文', run: clearContext },
    ],
  });
}

function addFromSelection(): void {
  const selected = selectedPictures();
  if (isContextLocked()) say('上下文已锁定，请先点击“已锁定”解除', true);
  else if (!selected.length) say('画布中还没有选中图片', true);
  else addPictures(selected);
}

async function uploadImages(): Promise<void> {
  if (isContextLocked()) {
    say('上下文已锁定，请先解除锁定', true);
    return;
  }
  const chosen = await choosePictures();
  // Filled by the callback as nodes are made, so the context gets the nodes that came to be, and
  // not the files that were chosen.
  const made: ImageNode[] = [];
  if (!chosen.length) return;
  await bringPictures(
    chosen.map((file) => ({ ...incomingFile(file), label: () => file.name || 'vizu附件' })),
    { step: '添加附件', failed: '附件加入画布失败：', made: (node) => made.push(node) },
  );
  addPictures(made);
}

function clearContext(): void {
  if (currentSession()?.isBusy) say('群组运行期间不能清空当前上下文', true);
  else clearPictures();
}

function openModes({ currentTarget }: MouseEvent, redraw: () => void): void {
  const mode = copilotMode();
  togglePopup(currentTarget as HTMLElement, {
    id: 'copilot-mode-menu',
    label: '执行权限',
    side: 'above',
    entries: (Object.keys(COPILOT_MODE_LABELS) as CopilotMode[]).map((each) => ({
      label: COPILOT_MODE_LABELS[each],
      isOn: each === mode,
      // The label on the button is read when the composer is rendered, so the new mode has to be
      // set before redrawing.
      run() {
        setCopilotMode(each);
        redraw();
      },
    })),
  });
}
