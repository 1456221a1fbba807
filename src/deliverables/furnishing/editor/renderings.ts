import { html, nothing, type TemplateResult } from 'lit-html';
import { choiceButtons } from '../../../canvas/editing/controls/fields';
import type { CanvasNode } from '../../../canvas/stage/canvas-node';
import { mediaNodeSizeForOutput, mediaOutputCacheKey, mediaOutputDataURL } from '../../../canvas/stage/media/outputs';
import { placeNumber } from '../../../shell/texts';
import { type SoftItem, softItemStatus } from '../items';
import { placesOn } from '../seen-places';

/** The most pixels on the longer side of a rendering in the editor. */
const EDGE = 1500;

/** How long the row that the user has looked for stands out, in milliseconds. */
const RING = 900;

/** The renderings of a list, one of them in view with a mark at each piece. */
export interface Renderings {
  view(items: readonly SoftItem[]): TemplateResult;
  /** Which of them a node is, from 1; 0 for none. */
  numberOf(nodeId: string): number;
  show(nodeId: string): void;
}

/** `draw` is called when there is something else to see. */
export function openRenderings(page: HTMLElement, sources: () => readonly CanvasNode[], draw: () => void): Renderings {
  /** By what their nodes show; empty until they have been read. */
  const pictures = new Map<string, string>();
  const keyOf = (node: CanvasNode) => mediaOutputCacheKey(node, EDGE);
  let chosen = '';

  async function read(node: CanvasNode): Promise<void> {
    const key = keyOf(node);
    pictures.set(key, '');
    // One whose file is away is answered as none.
    pictures.set(key, (await mediaOutputDataURL(node, EDGE).catch(() => '')) || 'unreadable');
    draw();
  }

  /** The chosen one; else the first in which anything was found. */
  function active(items: readonly SoftItem[]): CanvasNode | undefined {
    const all = sources();
    const isSeenIn = (node: CanvasNode) => items.some((item) => placesOn(node, item).length > 0);
    return all.find(({ vdId }) => vdId === chosen) ?? all.find(isSeenIn) ?? all[0];
  }

  function show(nodeId: string): void {
    chosen = nodeId;
    draw();
  }

  function showRow({ id }: SoftItem): void {
    const row = page.querySelector<HTMLElement>(`[data-item="${CSS.escape(id)}"]`);
    row?.scrollIntoView({ block: 'center', behavior: 'smooth' });
    const ring = 'inset 0 0 0 2px var(--vd-blue)';
    row?.animate({ boxShadow: [ring, ring] }, RING);
  }

  return {
    numberOf: (nodeId) => sources().findIndex(({ vdId }) => vdId === nodeId) + 1,
    show,
    view(items) {
      const all = sources();
      const node = active(items);
      if (!node) return html`<p class="soft-empty">先把同空间效果图连接到软装节点的左侧输入口</p>`;
      if (!pictures.has(keyOf(node))) void read(node);
      return html`
        ${choiceButtons({
          name: '机位',
          look: 'segments',
          buttons: all.map(({ vdId }, place) => ({ id: vdId, name: `机位 ${placeNumber(place)}` })),
          value: node.vdId,
          choose: show,
        })}
        ${picture(node, pictures.get(keyOf(node)) ?? '', marks(node, items, showRow))}
        <small>编号与右侧软装条目一一对应。点击画面编号可定位条目；右侧可复核名称、材质、颜色与选品状态。</small>
      `;
    },
  };
}

function picture(node: CanvasNode, address: string, marked: TemplateResult[]): TemplateResult {
  if (address === 'unreadable') return html`<p class="soft-empty">效果图读取失败，请检查图片节点</p>`;
  const { w, h } = mediaNodeSizeForOutput(node);
  return html`
    <div class="soft-picture" .style=${w ? `aspect-ratio: ${w} / ${h}` : ''}>
      ${address ? html`<figure><img src=${address} alt="效果图画面定位" />${marked}</figure>` : nothing}
    </div>
  `;
}

function marks(node: CanvasNode, items: readonly SoftItem[], open: (item: SoftItem) => void): TemplateResult[] {
  return items.flatMap((item, place) => {
    const { key, label, color } = softItemStatus(item);
    return placesOn(node, item).map(([x1, y1, x2, y2]) => {
      const box = [y1, 1 - x2, 1 - y2, x1].map((side) => `${(100 * side).toFixed(2)}%`).join(' ');
      const style = `inset: ${box}${key === 'manual' ? '' : `; --status: ${color}`}`;
      return html`
        <button class="soft-mark" type="button" title=${`${item.name || '软装'} · ${label}`} .style=${style} @click=${() => open(item)}><span>${placeNumber(place)}</span></button>
      `;
    });
  });
}
