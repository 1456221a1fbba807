/*
 * Lays the two pictures of a comparison card over each other in a dialog, with a draggable line
 * between them, zoom, keys and full screen. Opening first finds an item for each side, from its
 * node or from what the card has kept, then builds the dialog, and after that asks for full
 * screen. At most one viewer is open: the module keeps its closing function, and a null there
 * means that none is. Inside the viewer, zoom and line position are local values, and a change to
 * either draws the template again. Nothing is written back to the card, and its own split is not
 * read.
 */
import './compare-viewer.css';
import { html, nothing, render } from 'lit-html';
import { hasPicture } from '../../canvas/graph/given-pictures';
import { galleryItemsOf, type LightboxItem, looseItem } from '../../canvas/kinds/image/viewer/gallery';
import { createPictureFrame, shapeOfItem } from '../../canvas/kinds/image/viewer/picture-frame';
import { createZooming, dragComparison, zoomAtPointer } from '../../canvas/kinds/image/viewer/zooming';
import { mediaOutputDataURL } from '../../canvas/stage/media/outputs';
import { presentNode } from '../../canvas/stage/merged-nodes';
import { projectScope } from '../../canvas/stage/project-scope';
import { say } from '../../canvas/stage/say';
import type { SeenPicture } from '../../canvas/stage/textures/card-pictures';
import { clamp } from '../../contract/numbers';
import { failureText } from '../../contract/plain';
import type { Command } from '../../shell/keys/commands';
import { openLayer } from '../../shell/keys/layers';
import { part } from '../../shell/page-elements';
import type { CompareNode } from './compare-node';
import { compareFullscreenActive, followFullscreen, setCompareFullscreen } from './fullscreen';

/**
 * Handed to the zooming as its lower limit, where 1 is the fitted size that the footer shows as
 * 100%.
 */
const LEAST_ZOOM = 0.5;

/**
 * Set at the end of openViewer and cleared by the function itself. It stays null while the
 * pictures are being looked up, so code that has awaited must look at it again.
 */
let close: (() => void) | null = null;

/** Shows the two pictures of a card on each other, as large as the screen. */
export async function openCompareNodeFullscreen(card: CompareNode): Promise<void> {
  // Of a double click, the second one.
  if (close) return;
  // Full screen is asked for after the viewer stands, so that a failure here leaves the window as
  // it was.
  try {
    await openCompareNodeFull(card);
  } catch (failure) {
    say(`无法打开全屏对比：${failureText(failure)}`, true);
    return;
  }
  await setCompareFullscreen(true);
  // Escape can be faster than the window.
  if (!close) await setCompareFullscreen(false);
}

export function closeComparePanel(): void {
  close?.();
}

/**
 * Finds both pictures side by side and opens the viewer with what there is. A side without a
 * picture arrives as null, and the viewer opens all the same.
 */
async function openCompareNodeFull({ vdCompare }: CompareNode): Promise<void> {
  const { refId, genId, refSrc, genSrc, refTurned, genTurned } = vdCompare;
  const [refLabel, genLabel] = [vdCompare.refLabel || '参考图', vdCompare.genLabel || '生成图'];
  // Taken before the wait: afterwards the scope could already be that of another project, whose
  // signal would say nothing about this one.
  const showing = projectScope()?.showing;
  const [reference = null, generated = null] = await Promise.all([
    pictureOf(refId, { src: refSrc, turned: refTurned }, refLabel),
    pictureOf(genId, { src: genSrc, turned: genTurned }, genLabel),
  ]);
  // Two calls can both have passed the first check while neither viewer was open. The one that is
  // ready first opens, and the other finds close set and stops here.
  if (!close && !showing?.aborted) openViewer({ reference, generated, refLabel, genLabel });
}

/** The picture as its node shows it, or as the card has kept it when the node has gone. Null without one. */
async function pictureOf(id: string, kept: SeenPicture, label: string): Promise<LightboxItem | null> {
  // Three sources are tried in order: the first gallery item of the node, an output made from the
  // node, and the file noted in the card. The label of the card replaces the item's own in the
  // first case too, so that header and picture agree.
  const node = presentNode(id);
  const [shown] = node ? galleryItemsOf(node) : [];
  if (shown?.src) return { ...shown, label };
  const made = node && hasPicture(node) ? await mediaOutputDataURL(node) : '';
  if (made) return looseItem({ src: made, title: label });
  if (!kept.src) return null;
  const item = looseItem({ src: kept.src, title: label });
  // The kept file is the unturned one, so the turn noted in the card has to go with it.
  return { ...item, turned: kept.turned ?? item.turned };
}

/** Where the line parts them, the one goes on in the other: the reference is cut to the shape of the generated one. */
async function showPictures(reference: LightboxItem, generated: LightboxItem | null): Promise<void> {
  // Both frames must have been drawn before this runs. Without a generated picture there is no
  // compare-top, and the reference is shown uncut.
  const [base, top] = ['compare-base', 'compare-top'].map((id) => document.getElementById(id));
  // The upper picture does not wait for the lower one, which needs the shape of the generated
  // picture first.
  if (top && generated) void createPictureFrame(top).show(generated);
  const shape = generated ? await shapeOfItem(generated) : undefined;
  if (base) await createPictureFrame(base).show(reference, shape);
}

interface Viewed {
  reference: LightboxItem | null;
  generated: LightboxItem | null;
  refLabel: string;
  genLabel: string;
}

/**
 * The order of the steps matters: the mask has to be in the page and drawn once before the frames
 * and the zoom element can be found in it. That first drawing happens before zooming has a value,
 * so draw itself must not read it.
 */
function openViewer({ reference, generated, refLabel, genLabel }: Viewed): void {
  let percent = 100;
  let position = 50;
  const mask = document.createElement('div');
  Object.assign(mask, { id: 'compare-mask', role: 'dialog', ariaModal: 'true', ariaLabel: '对比', tabIndex: -1 });
  document.body.append(mask);
  split(position);
  if (reference) void showPictures(reference, generated);

  // Without a reference the template has no compare-zoom element to hold on to. Zooming is null
  // then, and the zoom keys do nothing.
  const zooming = reference
    ? createZooming(part('compare-zoom', HTMLElement), LEAST_ZOOM, (now) => {
        percent = now;
        draw();
      })
    : null;
  // The window can change by its own keys too, and the button has to change its words with it.
  const unfollow = followFullscreen(draw);
  const commands: Command[] = [
    { id: 'closer', label: '放大', keys: ['+', '='], run: () => zooming?.step(1) },
    { id: 'farther', label: '缩小', keys: ['-'], run: () => zooming?.step(-1) },
    { id: 'left', label: '左移', keys: ['ArrowLeft'], run: () => split(position - 1) },
    { id: 'right', label: '右移', keys: ['ArrowRight'], run: () => split(position + 1) },
    { id: 'fit', label: '适应画面', keys: ['0'], run: reset },
  ];
  // Closing by way of the layer goes through leaveStep and can take two steps, while the close
  // button ends the viewer at once.
  const takeAway = openLayer({ element: mask, kind: 'screen', close: leaveStep, commands });
  // Cleared before the rest, so that a second call during the clean-up finds nothing to do. If
  // full screen is still on its way at this moment, openCompareNodeFullscreen sees the null after
  // its wait and turns it off again.
  close = () => {
    close = null;
    takeAway();
    unfollow();
    mask.remove();
    if (compareFullscreenActive()) void setCompareFullscreen(false);
  };
  // A tabIndex of -1 is what lets a plain div take the focus from a script.
  mask.focus();

  /** Escape leaves full screen first, and then the viewer. */
  function leaveStep(): void {
    if (compareFullscreenActive()) void setCompareFullscreen(false);
    else closeComparePanel();
  }

  function draw(): void {
    const isFull = compareFullscreenActive();
    // Drawing again touches the changed bindings and leaves the two frames alone, as their content
    // is not part of the template. The pictures put into them therefore survive each move of the
    // line.
    render(
      html`
        <div id="compare-panel">
          <header>
            <strong id="compare-title">对比 · ${refLabel} / ${genLabel}</strong>
            <span id="compare-sub">${reference ? '滚轮缩放 · Alt/中键拖拽平移 · 拖动中间轴擦看' : ''}</span>
            <button
              id="compare-fullscreen"
              class="button"
              type="button"
              title=${isFull ? '双击对比画面、点击这里或按 Esc 退出全屏' : '双击对比画面或点击这里进入全屏'}
              @click=${toggleFullscreen}
            >${isFull ? '退出全屏' : '全屏'}</button>
            <button id="compare-close" class="button" type="button" title="关闭" @click=${closeComparePanel}>关闭</button>
          </header>
          <div id="compare-body">${reference ? pictures() : html`<p id="compare-empty">这张图没有可用的参考图</p>`}</div>
        </div>
      `,
      mask,
    );
  }

  function pictures() {
    const second = html`
      <div id="compare-top" class="lightbox-frame"></div>
      <div id="compare-divider"><span id="compare-handle">↔</span></div>
    `;
    return html`
      <div id="compare-stage" @pointerdown=${press} @wheel=${zoom} @dblclick=${toggleFullscreen}>
        <div id="compare-zoom"><div id="compare-base" class="lightbox-frame"></div>${generated ? second : nothing}</div>
      </div>
      <div id="compare-controls">
        <div class="compare-tabs">
          <button class="compare-tab button on" type="button" title="恢复原位" @click=${startAgain}>${refLabel}</button>
        </div>
        <input id="compare-range" type="range" min="0" max="100" aria-label="擦看" .value=${String(position)} @input=${slide} />
        <button id="compare-zoom-reset" class="button quiet" type="button" title="滚轮缩放，Alt/中键拖拽平移" @click=${reset}>${percent}%</button>
        <span id="compare-legend">左侧：${refLabel} · 右侧：${genLabel}</span>
      </div>
    `;
  }

  // Each way of moving the line ends here, in percent of the width and not from 0 to 1 as in the
  // card. NaN becomes 0, and a step left from 0 gives -1, which is held at 0.
  function split(to: number): void {
    position = clamp(to || 0, 0, 100);
    mask.style.setProperty('--compare-pos', `${position}%`);
    draw();
  }

  function press(event: PointerEvent): void {
    if (zooming) dragComparison(event, part('compare-zoom', HTMLElement), zooming, split);
  }

  function zoom(event: WheelEvent): void {
    if (zooming) zoomAtPointer(event, part('compare-stage', HTMLElement), zooming);
  }

  function slide({ target }: Event): void {
    if (target instanceof HTMLInputElement) split(Number(target.value));
  }

  function reset(): void {
    zooming?.reset();
  }

  // Resets both the zoom and the line, whereas the key 0 and the percent button leave the line
  // where it is.
  function startAgain(): void {
    reset();
    split(50);
  }

  function toggleFullscreen(): void {
    void setCompareFullscreen(!compareFullscreenActive());
  }
}
