/*
 * Draws the block that names the room of the selected nodes, lets it be changed, and shows the
 * room's reference and materials. `spaceBlock()` gathers the facts once for each drawing and hands
 * them to the rows, which keep nothing themselves. Changes go to `applyRoomToSelection()` and
 * `clearRoomRef()`; nothing here draws the block again, so that is up to whoever renders it.
 */
import './space-block.css';
import { html, nothing, type TemplateResult } from 'lit-html';
import { keyed } from 'lit-html/directives/keyed.js';
import { until } from 'lit-html/directives/until.js';
import type { CanvasNode } from '../../../canvas/stage/canvas-node';
import { turnedMediaThumbDataURL } from '../../../canvas/stage/media/previews';
import { say } from '../../../canvas/stage/say';
import { fastVisualNodeRect } from '../../../canvas/stage/view/boxes';
import { part } from '../../../shell/page-elements';
import { fmtTime } from '../../../shell/texts';
import { applyRoomToSelection, clearRoomRef } from './assigning';
import { type RoomFacts, roomFacts } from './room-facts';
import { roomMaterials } from './room-materials';

const UNNAMED = '未命名空间';
/** Between a picture and the node of its room's materials. */
const GAP = 40;

/** The room that the selected nodes belong to, and by what its results go. Nothing without a selection. */
export function spaceBlock(selected: readonly CanvasNode[]): TemplateResult | typeof nothing {
  const [first] = selected;
  if (!first) return nothing;
  const facts = roomFacts(selected);
  // The name is read from the field at the moment of applying, since what is being typed is kept
  // nowhere else.
  const apply = () => applyRoomToSelection(selected, part('room-name', HTMLInputElement).value.trim() || UNNAMED);
  const applyByKey = (event: KeyboardEvent) => {
    // An Enter that ends a composition, as when Chinese is typed, only confirms characters and
    // must not apply a half-written name.
    if (event.key !== 'Enter' || event.isComposing) return;
    event.preventDefault();
    apply();
  };
  // What was written for other nodes and not applied goes with them.
  const field = keyed(
    selected.map(({ vdId }) => vdId).join(),
    html`<input
      id="room-name"
      class="field"
      .value=${facts.room}
      placeholder="如：客厅"
      aria-label="空间名称"
      autocomplete="off"
      @keydown=${applyByKey}
    />`,
  );
  return html`
    <section class="space-block">
      <h3>空间一致性</h3>
      <div class="room-row">${field}<button id="room-apply" class="button" type="button" @click=${apply}>应用</button></div>
      ${facts.isMixed ? html`<p class="warning">选中图片来自多个空间，应用会统一改为输入的空间</p>` : nothing}
      ${facts.isUnassigned ? joining(selected, facts) : nothing} ${referenceRow(facts)} ${materialRow(facts.room, first)}
    </section>
  `;
}

function joining(selected: readonly CanvasNode[], { room, reference }: RoomFacts): TemplateResult {
  return html`
    ${reference ? html`<p class="warning">这张图尚未归属空间；归入「${room}」后才会使用该参考</p>` : nothing}
    <button id="room-join" class="button" type="button" @click=${() => applyRoomToSelection(selected, room)}>
      归入「${room}」
    </button>
  `;
}

function referenceRow({ room, reference, isUnassigned }: RoomFacts): TemplateResult {
  if (!reference) {
    return html`
      <div class="room-reference">
        <p>未设置空间参考</p>
        <small>风格参考请在生成节点左侧直接连接图片</small>
      </div>
    `;
  }
  // With a reference of version 7 and results of versions 7 and 6, `used` and `stale` are 1 each.
  const { node, label, time, used, stale } = reference;
  return html`
    <div class="room-reference is-set">
      <img src=${until(turnedMediaThumbDataURL(node), nothing)} alt="" />
      <p>${isUnassigned ? '归入后使用：' : ''}${label}${time ? ` · ${fmtTime(time)}` : ''}</p>
      <small>旧版空间基准 · 建议改用生成节点的风格参考连线</small>
      <button id="room-ref-clear" class="button quiet" type="button" @click=${() => clearRoomRef(room)}>清除</button>
    </div>
    <p class="note">
      已用于 ${used} 张${stale ? html`<span class="warning"> · ${stale} 张建议重新生成</span>` : nothing}
    </p>
  `;
}

/** The materials that go along with the picture, or those that would if it were connected with their node. */
function materialRow(ownRoom: string, near: CanvasNode): TemplateResult | typeof nothing {
  const materials = roomMaterials();
  if (!materials) return nothing;
  // A connection goes before the picture's own room: one in 客厅 that is connected with 茶室 shows the
  // count of 茶室.
  const connected = materials.seenIn(near);
  const room = connected ?? ownRoom;
  const count = materials.count(room);
  const open = () => {
    // Measured at the click and not while drawing, so a picture that has been moved since still
    // gets the node beside it: with x 100 and width 300, at 440.
    const { x, y, width } = fastVisualNodeRect(near);
    if (room) materials.open(room, { x: x + width + GAP, y });
    else say('请先给图片设置空间名称', true);
  };
  return html`
    <div class="room-row">
      <p>材质基准 · ${count} 项</p>
      <button id="room-material-node" class="button" type="button" @click=${open}>材质节点</button>
    </div>
    ${count > 0 && connected === undefined ? html`<p class="note">把图片连到材质节点后，生成时才会使用</p>` : nothing}
  `;
}
