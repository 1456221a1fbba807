import './compare-viewer.css';
import { html, nothing, render } from 'lit-html';
import { followClear } from '../../canvas/engine/clearing';
import { mediaOutputDataURL } from '../../canvas/engine/media/outputs';
import { pictureAddress } from '../../canvas/engine/media/pictures';
import { nodeIndex } from '../../canvas/engine/node-list';
import { projectScope } from '../../canvas/engine/project-scope';
import { say } from '../../canvas/engine/say';
import { wheelNotches } from '../../canvas/engine/view/wheel';
import { createZooming, whileDragged } from '../../canvas/nodes/lightbox/zooming';
import { failureText } from '../../contract/plain';
import type { Command } from '../../shell/keys/commands';
import { openLayer } from '../../shell/keys/layers';
import { part } from '../../shell/page-elements';
import type { CompareNode } from './compare-node';
import { compareFullscreenActive, followFullscreen, setCompareFullscreen } from './fullscreen';

const LEAST_ZOOM = 0.5;

let close: (() => void) | null = null;

// The pictures of another project are not in it.
followClear(closeComparePanel);

/** Shows the two pictures of a card on each other, as large as the screen. */
export async function openCompareNodeFullscreen(card: CompareNode): Promise<void> {
  try {
    if (!(await openCompareNodeFull(card))) return;
    await setCompareFullscreen(true);
    // Escape can be faster than the window.
    if (!close) await setCompareFullscreen(false);
  } catch (failure) {
    say(`无法打开全屏对比：${failureText(failure)}`, true);
  }
}

export function closeComparePanel(): void {
  close?.();
}

/** False when there is nothing to be opened any more. */
async function openCompareNodeFull(card: CompareNode): Promise<boolean> {
  const { refId, genId, refSrc, genSrc, refLabel, genLabel } = card.vdCompare;
  const showing = projectScope()?.showing;
  const [reference, generated] = await Promise.all([addressOf(refId, refSrc), addressOf(genId, genSrc)]);
  // Another project, or of a double click the second one.
  if (showing?.aborted || close) return false;
  openViewer({ reference, generated, refLabel: refLabel || '参考图', genLabel: genLabel || '生成图' });
  return true;
}

/** The picture as its node shows it, or as it is stored when the node has gone. Empty without one. */
async function addressOf(id: string, src: string): Promise<string> {
  const node = nodeIndex.get(id)?.sceneNode;
  const output = node && (await mediaOutputDataURL(node).catch(() => ''));
  return output || (src && pictureAddress(projectScope()?.project.path ?? '', src));
}

interface Viewed {
  reference: string;
  generated: string;
  refLabel: string;
  genLabel: string;
}

function openViewer({ reference, generated, refLabel, genLabel }: Viewed): void {
  let percent = 100;
  let position = 50;
  const mask = document.createElement('div');
  Object.assign(mask, { id: 'compare-mask', role: 'dialog', ariaModal: 'true', ariaLabel: '对比', tabIndex: -1 });
  document.body.append(mask);
  draw();

  const zooming = reference
    ? createZooming(part('compare-zoom', HTMLElement), LEAST_ZOOM, (now) => {
        percent = now;
        draw();
      })
    : null;
  const unfollow = followFullscreen(draw);
  const commands: Command[] = [
    { id: 'closer', label: '放大', keys: ['+', '='], run: () => zooming?.step(1) },
    { id: 'farther', label: '缩小', keys: ['-'], run: () => zooming?.step(-1) },
    { id: 'fit', label: '适应画面', keys: ['0'], run: reset },
  ];
  const takeAway = openLayer({ element: mask, kind: 'screen', close: leaveStep, commands });
  close = () => {
    close = null;
    takeAway();
    unfollow();
    mask.remove();
    if (compareFullscreenActive()) void setCompareFullscreen(false);
  };
  // The arrow keys move the line at once.
  (reference ? part('compare-range', HTMLElement) : mask).focus();

  /** Escape leaves full screen first, and then the viewer. */
  function leaveStep(): void {
    if (compareFullscreenActive()) void setCompareFullscreen(false);
    else closeComparePanel();
  }

  function draw(): void {
    const isFull = compareFullscreenActive();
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
      <img id="compare-top" src=${generated} alt=${genLabel} />
      <div id="compare-divider"><span id="compare-handle">↔</span></div>
    `;
    return html`
      <div id="compare-stage" @pointerdown=${press} @wheel=${zoom} @dblclick=${toggleFullscreen}>
        <div id="compare-zoom"><img id="compare-base" src=${reference} alt=${refLabel} />${generated ? second : nothing}</div>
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

  function split(to: number): void {
    position = Math.min(100, Math.max(0, to || 0));
    mask.style.setProperty('--compare-pos', `${position}%`);
    draw();
  }

  function press(event: PointerEvent): void {
    if (event.button === 1 || event.altKey) {
      whileDragged(event, (_at, by) => zooming?.move(by));
    } else if (event.button === 0) {
      const follow = ({ x }: { x: number }) => {
        const { left, width } = part('compare-zoom', HTMLElement).getBoundingClientRect();
        split(((x - left) / Math.max(1, width)) * 100);
      };
      follow(event);
      whileDragged(event, follow);
    }
  }

  function zoom(event: WheelEvent): void {
    event.preventDefault();
    const { x, y, width, height } = part('compare-stage', HTMLElement).getBoundingClientRect();
    zooming?.step(wheelNotches(event), { x: event.clientX - x - width / 2, y: event.clientY - y - height / 2 });
  }

  function slide({ target }: Event): void {
    if (target instanceof HTMLInputElement) split(Number(target.value));
  }

  function reset(): void {
    zooming?.reset();
  }

  function startAgain(): void {
    reset();
    split(50);
  }

  function toggleFullscreen(): void {
    void setCompareFullscreen(!compareFullscreenActive());
  }
}
