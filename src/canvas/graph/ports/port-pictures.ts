import { PORT_SCREEN_H, PORT_SCREEN_W, SELECT_BLUE } from '../../stage/constants';
import { screenRatio } from '../../stage/stage';
import { colorWithAlpha } from '../../stage/theme-colors';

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

/** The size of the picture of a port in its usual size, in pixels; the port is in its middle. */
export const PORT_PICTURE = { width: Math.ceil(PORT_SCREEN_W) + 2 * AROUND, height: PORT_SCREEN_H + 2 * AROUND };

/** Ports that differ by less than a quarter of a pixel look the same. */
const SIZES = 4 * PORT_SCREEN_H;

const pictures = new Map<number, HTMLCanvasElement>();
let drawnFor = 0;

/**
 * A port, drawn once for each look and size: there are thousands, each would glow by itself, and to make a picture
 * smaller takes longer than to lay it down.
 */
export function portPicture(look: PortLook, size: number): HTMLCanvasElement {
  // Those of another screen would be laid down in another size.
  if (drawnFor !== screenRatio()) pictures.clear();
  drawnFor = screenRatio();
  const step = Math.max(1, Math.round(size * SIZES));
  const key = 4 * step + 2 * Number(look.isConnected) + Number(look.isOffered);
  const known = pictures.get(key) ?? draw(look, step / SIZES);
  pictures.set(key, known);
  return known;
}

/** A graphics card that was reset has lost them. */
export function forgetPortPictures(): void {
  pictures.clear();
}

function draw({ isConnected, isOffered }: PortLook, size: number): HTMLCanvasElement {
  const ratio = screenRatio() * size;
  const picture = document.createElement('canvas');
  picture.width = Math.ceil(PORT_PICTURE.width * ratio);
  picture.height = Math.ceil(PORT_PICTURE.height * ratio);
  const pen = picture.getContext('2d');
  if (!pen) return picture;
  pen.scale(ratio, ratio);
  pen.translate(PORT_PICTURE.width / 2, PORT_PICTURE.height / 2);
  if (isOffered) glow(pen, OFFERED, ratio);
  pill(pen, PORT_SCREEN_W, PORT_SCREEN_H, SELECT_BLUE);
  pen.shadowColor = 'transparent';
  if (isOffered) Object.assign(pen, { strokeStyle: BRIGHT, lineWidth: OFFERED.line }).stroke();
  if (!isConnected) return picture;
  glow(pen, MARK, ratio);
  pill(pen, MARK.width, MARK.height, BRIGHT);
  return picture;
}

function glow(pen: CanvasRenderingContext2D, { blur, opacity }: typeof MARK | typeof OFFERED, ratio: number): void {
  Object.assign(pen, { shadowColor: colorWithAlpha(SELECT_BLUE, opacity), shadowBlur: blur * ratio });
}

function pill(pen: CanvasRenderingContext2D, width: number, height: number, color: string): void {
  pen.beginPath();
  pen.roundRect(-width / 2, -height / 2, width, height, width / 2);
  pen.fillStyle = color;
  pen.fill();
}
