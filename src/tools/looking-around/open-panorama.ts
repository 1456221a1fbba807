/*
 * Reads the picture of a card, checks that it can be decoded, and shows it from within in an
 * editor shell. The shell opens before the viewer has loaded, so `view` stays undefined for a
 * while and `isLeft` records whether the user has closed the shell by then.
 */
import { html } from 'lit-html';
import { mediaOutputDataURL } from '../../canvas/stage/media/outputs';
import type { CanvasNode } from '../../canvas/stage/node-kinds';
import { say } from '../../canvas/stage/say';
import { failureText } from '../../contract/plain';
import { readImageSize } from '../../providers/pictures/upload';
import { makeEditor } from '../workbench/editor-shell';
import { type PanoramaView, showPanorama } from './panorama-view';

/** The most pixels on the longer side that every graphics card takes as one picture. */
const EDGE = 8192;

/** Lets the user look around in a panorama that fills the window. */
export async function openPanorama(source: CanvasNode | null): Promise<void> {
  const picture = source && (await mediaOutputDataURL(source, EDGE));
  if (!picture) {
    say('请先选中一张全景图片', true);
    return;
  }
  const size = await readImageSize(picture);
  if (!size) {
    say('图片解码失败', true);
    return;
  }
  // 4000 by 2000 gives 2 and passes; 3000 by 2000 gives 1.5, which is 0.5 off and adds a hint
  // without refusing the picture.
  const isOdd = Math.abs(size.w / size.h - 2) > 0.2;
  let view: PanoramaView | undefined;
  let isLeft = false;
  const shell = makeEditor({
    title: '360° 全景预览',
    source,
    tools: () => html`
      <span>平滑拖拽环视 · 滚轮/双指缩放${isOdd ? ' · 提示：这张图不是标准 2:1 全景比例' : ''}</span>
      <button class="button" type="button" @click=${() => view?.toFront()}>回到正面</button>
    `,
    footer: () => html`<span>球面全景查看，不会修改原图</span>`,
    closed() {
      isLeft = true;
      view?.destroy();
    },
  });
  try {
    view = await showPanorama(shell.stage, picture, size);
    // When `closed` ran during the loading it had no view to destroy, so that is made up for here.
    if (isLeft) view.destroy();
  } catch (failure) {
    say(`全景查看器初始化失败：${failureText(failure)}`, true);
    shell.close();
  }
}
