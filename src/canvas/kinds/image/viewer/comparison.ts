import { html, type TemplateResult } from 'lit-html';
import { clamp } from '../../../../contract/numbers';
import { part } from '../../../../shell/page-elements';
import { say } from '../../../stage/say';
import { type LightboxItem, sizeText } from './gallery';
import { createPictureFrame, readItemOriginal } from './picture-frame';
import { createZooming, dragComparison, zoomAtPointer } from './zooming';

export type ComparedPair = readonly [left: LightboxItem, right: LightboxItem];

/** Two pictures lie on each other, and a line that can be dragged parts what is seen of them. */
interface Comparison {
  /** Shows both once they have been read. False when one cannot be, and when something else was asked for meanwhile. */
  show(pair: ComparedPair): Promise<boolean>;
  /** Lets go of both, and of those that are still being read. */
  clear(): void;
  step(notches: number): void;
  reset(): void;
}

const LEAST_ZOOM = 0.5;

export function comparisonParts(pair: ComparedPair | null, percent: number): TemplateResult {
  return html`
    <div id="lightbox-inline-compare">
      <div id="lightbox-compare-zoom">
        <div id="lightbox-compare-base" class="lightbox-frame"></div>
        <div id="lightbox-compare-top" class="lightbox-frame"></div>
      </div>
      <div id="lightbox-compare-divider"><span>↔</span></div>
      <div id="lightbox-compare-tools">
        <label for="lightbox-compare-range">擦看</label>
        <input id="lightbox-compare-range" type="range" min="0" max="100" />
        <button id="lightbox-compare-reset" class="button quiet" type="button" title="滚轮缩放，Alt/中键拖拽平移">${percent}%</button>
        <div id="lightbox-compare-legend">${pair ? html`<span>左：${pair[0].label}</span> / <span>右：${pair[1].label}</span>` : ''}</div>
      </div>
    </div>
  `;
}

/** Brings the parts to life. `zoomed` is told of every new zoom, in percent. */
export function createComparison(zoomed: (percent: number) => void): Comparison {
  const layer = part('lightbox-inline-compare', HTMLElement);
  const tools = part('lightbox-compare-tools', HTMLElement);
  const range = part('lightbox-compare-range', HTMLInputElement);
  const left = createPictureFrame(part('lightbox-compare-base', HTMLElement));
  const right = createPictureFrame(part('lightbox-compare-top', HTMLElement));
  const zooming = createZooming(part('lightbox-compare-zoom', HTMLElement), LEAST_ZOOM, zoomed);
  /** Counts the wishes: a pair that comes late is dropped. */
  let wish = 0;

  const split = (percent: number) => {
    const position = clamp(percent || 0, 0, 100);
    layer.style.setProperty('--lightbox-compare-pos', `${position}%`);
    range.value = String(position);
  };
  const isOnTools = ({ target }: Event) => target instanceof Node && tools.contains(target);

  layer.addEventListener('pointerdown', (event) => {
    if (!isOnTools(event)) dragComparison(event, layer, zooming, split);
  });
  layer.addEventListener('dblclick', (event) => isOnTools(event) || zooming.reset());
  layer.addEventListener('wheel', (event) => zoomAtPointer(event, layer, zooming));
  range.addEventListener('input', () => split(Number(range.value)));
  part('lightbox-compare-reset', HTMLElement).addEventListener('click', zooming.reset);

  return {
    async show(pair) {
      wish += 1;
      const mine = wish;
      const pictures = await Promise.all(pair.map(readItemOriginal));
      if (wish !== mine) return false;
      const [first, second] = pictures;
      if (!first || !second) {
        say('所选图片的原图读取失败', true);
        return false;
      }
      left.put(pair[0], first);
      right.put(pair[1], second);
      zooming.reset();
      split(50);
      return true;
    },
    clear() {
      wish += 1;
      left.clear();
      right.clear();
    },
    step: zooming.step,
    reset: zooming.reset,
  };
}

/** "左 4000×3000 | 右 1024×768", as far as it is known. */
export function pairSizes(pair: ComparedPair): string {
  const sizes = pair.map((item, place) => sizeText(item) && `${place === 0 ? '左' : '右'} ${sizeText(item)}`);
  return sizes.filter(Boolean).join(' | ');
}
