/*
 * Offers the pictures on the canvas in a dialog of tiles and connects the chosen one to a port of
 * the target node. The tiles are there at once with their names, while thumbnails are fetched as
 * they scroll near. Choosing a tile changes the graph, closes the dialog and then reports the
 * change; closing it any other way changes nothing.
 */
import './image-picker.css';
import { html } from 'lit-html';
import { failureText } from '../../../contract/plain';
import { closeButton, openDialog } from '../../../shell/dialogs';
import { walkWithArrows } from '../../../shell/keys/walk-with-arrows';
import { connectCanvasImages } from '../../graph/edge-changes';
import { afterMutation } from '../../stage/after-mutation';
import type { CanvasNode } from '../../stage/canvas-node';
import { turnedMediaThumbDataURL } from '../../stage/media/previews';
import { nodeKind } from '../../stage/node-kinds';
import { type NodeEntry, nodeById, nodes } from '../../stage/node-list';
import { projectScope } from '../../stage/project-scope';
import { say } from '../../stage/say';
import { isComparableNode } from '../selection/selection';

/** The longer side of a thumbnail. */
const EDGE = 192;

/** Lets the user choose one of the canvas's pictures for an input of a node. */
export function chooseCanvasImageForPort(target: CanvasNode, port: string): void {
  if (!projectScope()) return;
  const pictures = nodes.filter(({ sceneNode }) => sceneNode !== target && isComparableNode(sceneNode));
  if (!pictures.length) {
    say('画布上还没有可用的图片节点', true);
    return;
  }
  const isStyle = port === 'style';
  // It uses dialog and tiles, which are set further down, so it must not run before both are. The
  // button, the backdrop and Escape call it only later.
  const close = () => {
    tiles.disconnect();
    dialog.close();
  };
  const choose = ({ id }: NodeEntry) => {
    // The node is looked up again, as it may have gone since the dialog was opened. In that case
    // the dialog just closes.
    const chosen = nodeById(id);
    // A refused connection throws before close is reached, so the dialog stays open and the user
    // can choose another picture.
    try {
      if (chosen) connectCanvasImages([chosen], target, port);
      close();
      if (chosen) afterMutation(`已选择画布图片作为${isStyle ? '风格参考' : '机位'}`);
    } catch (refusal) {
      say(`${isStyle ? '风格参考' : '机位'}设置失败：${failureText(refusal)}`, true);
    }
  };
  const dialog = openDialog({
    width: 680,
    onBackdrop: close,
    onEscape: close,
    content: html`
      ${closeButton(close)}
      <h2>${isStyle ? '选择风格参考' : '选择结构机位'}</h2>
      <p>从当前画布选择一张已有图片，不会复制原文件。</p>
      <div class="picture-tiles">
        ${pictures.map(
          (picture) => html`
            <button type="button" data-id=${picture.id} @click=${() => choose(picture)}>
              <img alt="" />
              <span>${nameOf(picture.sceneNode)}</span>
            </button>
          `,
        )}
      </div>
    `,
  });
  // The tiles exist only once the dialog has been rendered, so they are observed after it is
  // opened.
  const tiles = showThumbs(dialog.element.querySelector<HTMLElement>('.picture-tiles'));
}

/** As the list of pictures calls it. */
function nameOf(node: CanvasNode): string {
  // An empty title or label is passed over too, so a tile always has some text.
  return nodeKind(node.vdType)?.pictures?.listed?.(node)?.title || node.vdLabel || '画布图片';
}

/** Each tile gets its thumbnail when it comes into view: there can be thousands. */
function showThumbs(list: HTMLElement | null): IntersectionObserver {
  // The margin of 200px starts a thumbnail shortly before its tile is scrolled into view. A tile
  // is no longer observed from then on, so its thumbnail is asked for once.
  const observer = new IntersectionObserver(
    (entries) => {
      for (const { target, isIntersecting } of entries) {
        if (!isIntersecting || !(target instanceof HTMLElement)) continue;
        observer.unobserve(target);
        void showThumb(target);
      }
    },
    { root: list, rootMargin: '200px' },
  );
  if (list) walkWithArrows(list);
  for (const tile of list?.children ?? []) observer.observe(tile);
  return observer;
}

async function showThumb(tile: HTMLElement): Promise<void> {
  // A failure becomes an empty text, so it ends in the tile's tooltip below and the picture can
  // still be chosen.
  const thumb = await turnedMediaThumbDataURL(nodeById(tile.dataset.id), EDGE).catch(() => '');
  const picture = tile.querySelector('img');
  if (thumb && picture) picture.src = thumb;
  else tile.title = '缩略图不可用';
}
