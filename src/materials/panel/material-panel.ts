/*
 * Draws the editing panel of a material node: head buttons, one row per surface and a status line.
 * Each drawing reads the room's materials from the store, which nodes of the same room share, and
 * the panel keeps no copy of them. Clearing and showing the picture sheet go through one common
 * button, while recognition has its own, since a press on it can also cancel running work.
 */
import './material-panel.css';
import { html, type TemplateResult } from 'lit-html';
import { openPictures } from '../../canvas/kinds/image/viewer/lightbox';
import type { NodePanel } from '../../canvas/stage/node-looks';
import { beginOrCancel, workOn } from '../../canvas/stage/node-work/node-work';
import { say } from '../../canvas/stage/say';
import { failureText } from '../../contract/plain';
import { leaveButton } from '../../generation/controls/leave-button';
import { guarded } from '../../shell/guarded';
import { type IconName, icon } from '../../shell/icons';
import { materialReferenceEntries } from '../pictures/reference-entries';
import { composeMaterialReferenceSheet } from '../pictures/sent-materials';
import { analyzeMaterialReferences } from '../recognition/recognise';
import { namedMaterials } from '../store/entries';
import { MATERIAL_SLOTS } from '../store/slots';
import { changeMaterials, materialsForRoom } from '../store/store';
import { type MaterialNode, materialReferenceNodes, roomOf } from './material-node';
import { materialRow } from './material-row';

export const materialPanel: NodePanel<MaterialNode> = {
  class: () => 'material-panel',
  size: () => ({ width: 348, height: 528 }),

  // A room without materials is drawn as an empty set. In the status line, the words of running
  // work come first, then the last hint of recognition, then one worked out from what is set and
  // connected.
  render(node) {
    const room = roomOf(node);
    const set = materialsForRoom(room) ?? {};
    return {
      title: '空间材质',
      detail: room,
      icon: 'material',
      actions: html`
        ${recogniseButton(node)}
        ${headButton('trash', '清空全部材质（可撤销）', () => clearAll(node))}
        ${headButton('grid', '查看材质参考拼图', () => showSheet(room))}
        ${leaveButton()}
      `,
      body: html`
        <div class="mat-body">
          <div class="mat-col-head"><span>材质</span><span>类别</span><span>色调</span><span>参考</span></div>
          <div class="mat-rows">${MATERIAL_SLOTS.map(({ key }) => materialRow(node, set, key))}</div>
        </div>
      `,
      status: workOn(node)?.words ?? node.vdMaterialHint ?? hintFor(node),
    };
  },
};

function headButton(glyph: IconName, tip: string, run: () => unknown): TemplateResult {
  return html`
    <button class="icon-button" type="button" title=${tip} aria-label=${tip} @click=${() => guarded(run)}>
      ${icon(glyph, 15)}
    </button>
  `;
}

/** It is paid for: a second press of an impatient hand buys nothing, and a later one ends it. */
function recogniseButton(node: MaterialNode): TemplateResult {
  const isBusy = workOn(node) !== undefined;
  const tip = isBusy ? '取消识别' : '用左侧连接的空间图识别材质';
  const begin = () => void guarded(() => analyzeMaterialReferences(node, true));
  // The time of the press goes along, so that a quick second press can be told from a later one
  // that means to cancel.
  const press = ({ timeStamp }: Event) => beginOrCancel(node, begin, timeStamp);
  return html`
    <button class="icon-button ${isBusy ? 'busy' : ''}" type="button" title=${tip} aria-label=${tip} @click=${press}>
      ${icon('recognise', 15)}
    </button>
  `;
}

function clearAll(node: MaterialNode): void {
  const room = roomOf(node);
  const set = materialsForRoom(room);
  // Without materials there is nothing to clear, so the hint stays and no message is shown.
  if (!set) return;
  node.vdMaterialHint = undefined;
  // Names every surface and the room's own reference as undefined, as in { floor: undefined,
  // reference: undefined }. Going out in one change, they can be undone together.
  const all = Object.fromEntries(
    [...MATERIAL_SLOTS.map(({ key }) => key), 'reference'].map((part) => [part, undefined]),
  );
  changeMaterials(room, all, '已清空全部材质');
}

async function showSheet(room: string): Promise<void> {
  try {
    const sheet = await composeMaterialReferenceSheet(room);
    const count = materialReferenceEntries(materialsForRoom(room) ?? {}).length;
    // The number in the title is read after the sheet is made, from what the store holds by then.
    if (sheet) openPictures([{ src: sheet, title: `材质参考拼图 · ${count} 张 · 顺序与生成提示词一致` }]);
    else say('还没有可用的材质参考图', true);
  } catch (failure) {
    say(`材质拼图生成失败：${failureText(failure)}`, true);
  }
}

/**
 * Named materials take precedence: with three named and two pictures connected, both numbers
 * appear with the way to recognise again. With pictures alone, the hint invites to a first
 * recognition.
 */
function hintFor(node: MaterialNode): string {
  const named = namedMaterials(materialsForRoom(roomOf(node)));
  const pictures = materialReferenceNodes(node).length;
  if (named) return `已有 ${named} 项材质${pictures ? ` · 已连接 ${pictures} 张参考图 · 点 ✦ 重新识别` : ''}`;
  if (pictures) return `已连接 ${pictures} 张空间参考图 · 点 ✦ 自动识别 · 生成按行拼接`;
  return '每行分别保存名称、色调和参考图；左侧可连接空间参考图';
}
