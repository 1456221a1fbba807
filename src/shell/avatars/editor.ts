import { html } from 'lit-html';
import { openDialog } from '../dialogs';

/** The side of a stored picture, in pixels. */
const SIDE = 256;
const LARGEST_ZOOM = 250;

type AvatarImage = HTMLImageElement | HTMLCanvasElement;

/** Lets the user choose how much of a picture to keep; answers it as a PNG data URL, or null when cancelled. */
export function editAvatarImage(image: AvatarImage): Promise<string | null> {
  // A photograph straight from the camera would be decoded again with every move of the slider.
  const enough = Math.min(image.width, image.height, (SIDE * LARGEST_ZOOM) / 100);
  const middle = avatarCanvas(enough, image, 1);
  return new Promise((answer) => {
    let zoom = 100;
    const settle = (dataURL: string | null) => {
      dialog.close();
      answer(dataURL);
    };
    const save = () => settle(avatarCanvas(SIDE, middle, zoom / 100).toDataURL('image/png'));
    const changeZoom = (event: Event) => {
      if (event.target instanceof HTMLInputElement) zoom = event.target.valueAsNumber;
      dialog.update(content());
      paint();
    };
    const content = () => html`
      <h2>调整头像</h2>
      <p>拖动滑块调整图片大小，圆形区域就是最终头像范围。</p>
      <canvas class="avatar-preview" width=${SIDE} height=${SIDE}></canvas>
      <label class="avatar-zoom">
        缩放
        <input
          type="range"
          min="100"
          max=${LARGEST_ZOOM}
          value="100"
          aria-label="头像缩放"
          .style=${`--value: ${(100 * (zoom - 100)) / (LARGEST_ZOOM - 100)}%`}
          @input=${changeZoom}
        />
        <output>${zoom}%</output>
      </label>
      <footer>
        <button class="button" type="button" @click=${() => settle(null)}>取消</button>
        <button class="button primary" type="button" @click=${save}>保存头像</button>
      </footer>
    `;
    const dialog = openDialog({
      level: 'top',
      width: 380,
      content: content(),
      onBackdrop: () => settle(null),
      onEscape: () => settle(null),
    });
    dialog.element.id = 'avatar-editor';
    const preview = dialog.element.querySelector('canvas');
    const paint = () => preview && paintAvatarCanvas(preview, middle, zoom / 100);
    paint();
    dialog.element.querySelector('input')?.focus();
  });
}

/** Draws the middle of a picture on a square surface; at zoom 1 its shorter side fills the square. */
function paintAvatarCanvas(surface: HTMLCanvasElement, image: AvatarImage, zoom: number): void {
  const context = surface.getContext('2d');
  if (!context) return;
  const side = surface.width;
  const scale = Math.max(side / image.width, side / image.height) * zoom;
  const [width, height] = [image.width * scale, image.height * scale];
  context.fillStyle = '#ffffff';
  context.fillRect(0, 0, side, side);
  context.imageSmoothingQuality = 'high';
  context.drawImage(image, (side - width) / 2, (side - height) / 2, width, height);
}

function avatarCanvas(side: number, image: AvatarImage, zoom: number): HTMLCanvasElement {
  const surface = document.createElement('canvas');
  surface.width = surface.height = side;
  paintAvatarCanvas(surface, image, zoom);
  return surface;
}
