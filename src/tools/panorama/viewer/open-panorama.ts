/*
 * Opens a panorama in an editor that fills the window and only shows it. The picture is loaded at
 * a bounded size first, then the shell is made, and the view is put on the shell's stage last; the
 * buttons and keys of the shell steer that view.
 */
import { html } from 'lit-html';
import type { CanvasNode } from '../../../canvas/stage/canvas-node';
import { loadReduced } from '../../../canvas/stage/media/decoding/decode-aside';
import { mediaOutputDataURL } from '../../../canvas/stage/media/outputs';
import { say } from '../../../canvas/stage/say';
import { failureText } from '../../../contract/plain';
import { makeEditor } from '../../workbench/editor-shell';
import { type PanoramaView, showPanorama } from './panorama-view';

/** The most pixels on the longer side that every graphics card takes as one picture. */
const EDGE = 8192;

/** Lets the user look around in a panorama that fills the window. */
export async function openPanorama(source: CanvasNode | null): Promise<void> {
  // No source and a source without a picture both end in the same hint.
  const address = source && (await mediaOutputDataURL(source, EDGE));
  if (!address) {
    say('请先选中一张全景图片', true);
    return;
  }
  const panorama = await loadReduced(address, EDGE).catch((failure) => say(failureText(failure), true));
  // The failure has already been told above.
  if (!panorama) return;
  const { picture, full } = panorama;
  // 3000 × 2000 has a ratio of 1.5, which is 0.5 away from 2 and brings the hint; the panorama
  // opens all the same.
  const isOdd = Math.abs(full.width / full.height - 2) > 0.2;
  // Set only after the shell exists, because the view needs its stage. Until then, and if showing
  // fails, the commands find nothing and do nothing.
  let view: PanoramaView | undefined;
  const shell = makeEditor({
    title: '360° 全景预览',
    source,
    tools: () => html`
      <span>平滑拖拽环视 · 滚轮/双指缩放${isOdd ? ' · 提示：这张图不是标准 2:1 全景比例' : ''}</span>
      <button class="button" type="button" @click=${() => view?.toFront()}>回到正面</button>
    `,
    footer: () => html`<span>球面全景查看，不会修改原图</span>`,
    closed: () => view?.destroy(),
    commands: [
      { id: 'left', label: '向左看', keys: ['ArrowLeft'], run: () => view?.turn(1, 0) },
      { id: 'right', label: '向右看', keys: ['ArrowRight'], run: () => view?.turn(-1, 0) },
      { id: 'up', label: '向上看', keys: ['ArrowUp'], run: () => view?.turn(0, 1) },
      { id: 'down', label: '向下看', keys: ['ArrowDown'], run: () => view?.turn(0, -1) },
      { id: 'closer', label: '放大', keys: ['+', '='], run: () => view?.zoom(1) },
      { id: 'farther', label: '缩小', keys: ['-'], run: () => view?.zoom(-1) },
      { id: 'front', label: '回到正面', keys: ['0'], run: () => view?.toFront() },
    ],
  });
  try {
    view = showPanorama(shell.stage, picture);
  } catch (failure) {
    say(`全景查看器初始化失败：${failureText(failure)}`, true);
    // Without a view the shell would stay open and empty; `closed` copes with there being none to
    // destroy.
    shell.close();
  }
}
