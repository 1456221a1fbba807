import { asDataURL, emptyCanvas } from '../../shell/workers/off-screen';

export const CARD_SIZE = { width: 640, height: 420 };

/** A picture of the guide that says what the user's own would be. */
export interface GuideCard {
  badge: string;
  /** The badge's ground; the cover's badge has none. */
  color?: string;
  title: string;
  lines: readonly string[];
}

const FONTS = '"Microsoft YaHei", "PingFang SC", sans-serif';

/** As a PNG. */
export async function infoCard({ badge, color = '#4a7ba6', title, lines }: GuideCard): Promise<string> {
  const { canvas, context } = emptyCanvas(CARD_SIZE);
  fillGround(context, '#f5f1ea');
  context.setLineDash([14, 10]);
  strokeFrame(context, '#c9c2b6', 16);

  context.font = `600 22px ${FONTS}`;
  context.fillStyle = color;
  roundRect(context, 40, 44, context.measureText(badge).width + 36, 44, 22);
  context.fill();
  context.fillStyle = '#ffffff';
  context.fillText(badge, 58, 74);

  context.font = `600 29px ${FONTS}`;
  context.fillStyle = '#6f6759';
  context.fillText(title, 40, 148);

  context.font = `400 21px ${FONTS}`;
  context.fillStyle = '#8d867b';
  writeLines(context, lines, { x: 40, y: 196, width: 560, lineHeight: 34 });
  return asDataURL(await canvas.convertToBlob());
}

/** As a PNG. */
export async function coverCard({ badge, title, lines }: GuideCard): Promise<string> {
  const { canvas, context } = emptyCanvas(CARD_SIZE);
  fillGround(context, '#2e2a24');
  strokeFrame(context, '#57503f', 18);

  context.font = `600 24px ${FONTS}`;
  context.fillStyle = '#c9a45c';
  context.fillText(badge, 48, 76);

  context.font = `650 52px ${FONTS}`;
  context.fillStyle = '#f5f1ea';
  context.fillText(title, 48, 156);

  context.beginPath();
  context.moveTo(48, 186);
  context.lineTo(592, 186);
  context.stroke();

  context.font = `400 24px ${FONTS}`;
  context.fillStyle = '#cfc8ba';
  writeLines(context, lines, { x: 48, y: 228, width: 544, lineHeight: 34 });
  return asDataURL(await canvas.convertToBlob());
}

function fillGround(context: OffscreenCanvasRenderingContext2D, color: string): void {
  context.fillStyle = color;
  context.fillRect(0, 0, CARD_SIZE.width, CARD_SIZE.height);
}

function strokeFrame(context: OffscreenCanvasRenderingContext2D, color: string, inset: number): void {
  Object.assign(context, { strokeStyle: color, lineWidth: 3 });
  context.strokeRect(inset, inset, CARD_SIZE.width - 2 * inset, CARD_SIZE.height - 2 * inset);
}

function writeLines(
  context: OffscreenCanvasRenderingContext2D,
  lines: readonly string[],
  { x, y, width, lineHeight }: { x: number; y: number; width: number; lineHeight: number },
): void {
  lines.reduce((top, line) => wrapText(context, line, x, top, width, lineHeight), y);
}

/** Writes a text that is broken wherever it would be too wide. Answers where the next line stands. */
function wrapText(
  context: Pick<CanvasRenderingContext2D, 'fillText' | 'measureText'>,
  text: string,
  x: number,
  y: number,
  width: number,
  lineHeight: number,
): number {
  let [line, top] = ['', y];
  const end = () => {
    context.fillText(line, x, top);
    top += lineHeight;
  };
  for (const letter of text) {
    if (letter !== '\n' && context.measureText(line + letter).width <= width) {
      line += letter;
      continue;
    }
    end();
    line = letter === '\n' ? '' : letter;
  }
  if (line) end();
  return top;
}

function roundRect(
  context: OffscreenCanvasRenderingContext2D,
  x: number,
  y: number,
  width: number,
  height: number,
  radius: number,
): void {
  context.beginPath();
  context.roundRect(x, y, width, height, radius);
}
