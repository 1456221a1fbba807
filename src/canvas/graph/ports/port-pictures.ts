import { PORT_SCREEN_H, PORT_SCREEN_W, SELECT_BLUE } from '../../engine/constants';
import { screenRatio } from '../../engine/stage';
import { colorWithAlpha } from '../../engine/theme-colors';

/** What a port shows. */
export interface PortLook {
  /** An edge begins or ends here. */
  isConnected: boolean;
  /** The edge that the user draws can end here. */
  isOffered: boolean;
}

const BRIGHT = '#F2FAFE';
const MARK = { width: 2.4, height: Math.min(0.42 * PORT_SCREEN_H, 13), blur: 7, opacity: 0.9 };
const OFFERED = { line: 2, blur: 8, opacity: 0.28 };

/** The glow around a port. */
const AROUND = 14;

/** The size of such a picture, in pixels; the port is in its middle. */
export const PORT_PICTURE = { width: Math.ceil(PORT_SCREEN_W) + 2 * AROUND, height: PORT_SCREEN_H + 2 * AROUND };

const pictures = new Map<string, HTMLCanvasElement>();

/** A port in its usual size, drawn once for each look: there are hundreds, and each would glow by itself. */
export function portPicture(look: PortLook): HTMLCanvasElement {
  const key = JSON.stringify(look);
  const known = pictures.get(key) ?? draw(look);
  pictures.set(key, known);
  return known;
}

/** A graphics card that was reset has lost them. */
export function forgetPortPictures(): void {
  pictures.clear();
}

function draw({ isConnected, isOffered }: PortLook): HTMLCanvasElement {
  const ratio = screenRatio();
  const picture = document.createElement('canvas');
  picture.width = PORT_PICTURE.width * ratio;
  picture.height = PORT_PICTURE.height * ratio;
  const pen = picture.getContext('2d');
  if (!pen) return picture;
  pen.scale(ratio, ratio);
  pen.translate(PORT_PICTURE.width / 2, PORT_PICTURE.height / 2);
  if (isOffered) glow(pen, OFFERED);
  pill(pen, PORT_SCREEN_W, PORT_SCREEN_H, SELECT_BLUE);
  pen.shadowColor = 'transparent';
  if (isOffered) Object.assign(pen, { strokeStyle: BRIGHT, lineWidth: OFFERED.line }).stroke();
  if (!isConnected) return picture;
  glow(pen, MARK);
  pill(pen, MARK.width, MARK.height, BRIGHT);
  return picture;
}

function glow(pen: CanvasRenderingContext2D, { blur, opacity }: { blur: number; opacity: number }): void {
  Object.assign(pen, { shadowColor: colorWithAlpha(SELECT_BLUE, opacity), shadowBlur: blur * screenRatio() });
}

function pill(pen: CanvasRenderingContext2D, width: number, height: number, color: string): void {
  pen.beginPath();
  pen.roundRect(-width / 2, -height / 2, width, height, width / 2);
  pen.fillStyle = color;
  pen.fill();
}
