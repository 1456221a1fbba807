/*
 * Draws the guide's cards on canvases off the screen and answers each as a data URL. The cover and
 * the other cards have their own size and colours but take the same path: ground, frame, badge,
 * title, then the wrapped lines. Later drawing covers earlier drawing, and font and colour stay
 * set on the context until changed, so the order of the calls matters.
 */
import type { Size } from '../../canvas/stage/media/pictures';
import { asDataURL, emptyCanvas } from '../../shell/workers/off-screen';

/** What is drawn on a card is measured in these. */
const COVER = { width: 640, height: 420 };
/** Two of them stand beside a generator in a small window. */
const INFO = { width: 400, height: 420 };
/** Letters are sharp on every screen. */
const SHARP = 2;

/** A picture of the guide that says what the user's own would be. */
export interface GuideCard {
  badge: string;
  /** The badge's ground; the cover's badge has none. */
  color?: string;
  /**
   * Written on one line without wrapping, so it has to be short enough for the card.
   */
  title: string;
  /**
   * Each item begins a new line and is wrapped if needed. An empty text takes no room; a gap needs
   * a line break as its text.
   */
  lines: readonly string[];
}

const FONTS = '"Microsoft YaHei", "PingFang SC", sans-serif';

/** As a PNG. */
export async function infoCard({ badge, color = '#4a7ba6', title, lines }: GuideCard): Promise<string> {
  const { canvas, context } = sharpCanvas(INFO);
  fillGround(context, '#f5f1ea', INFO);
  // The dashes stay set on the context, but the frame is the only thing stroked on this card.
  context.setLineDash([14, 10]);
  strokeFrame(context, '#c9c2b6', 16, INFO);

  context.font = `600 19px ${FONTS}`;
  context.fillStyle = color;
  // Measured with the font set just above. The 32 are 16 on either side: a badge 100 wide gets a
  // ground from 30 to 162, with its text at 46. A radius of half the height makes the ends round.
  roundRect(context, 30, 44, context.measureText(badge).width + 32, 40, 20);
  context.fill();
  context.fillStyle = '#ffffff';
  context.fillText(badge, 46, 71);

  context.font = `600 26px ${FONTS}`;
  context.fillStyle = '#6f6759';
  context.fillText(title, 30, 142);

  context.font = `400 18px ${FONTS}`;
  context.fillStyle = '#8d867b';
  // Baselines stand at 190, 222 and so on; the seventh, at 382, is the last above the frame's
  // lower edge at 404.
  writeLines(context, lines, { x: 30, y: 190, width: 344, lineHeight: 32 });
  return asDataURL(await canvas.convertToBlob());
}

/** As a PNG. */
export async function coverCard({ badge, title, lines }: GuideCard): Promise<string> {
  const { canvas, context } = sharpCanvas(COVER);
  fillGround(context, '#2e2a24', COVER);
  strokeFrame(context, '#57503f', 18, COVER);

  context.font = `600 24px ${FONTS}`;
  context.fillStyle = '#c9a45c';
  context.fillText(badge, 48, 76);

  context.font = `650 52px ${FONTS}`;
  context.fillStyle = '#f5f1ea';
  context.fillText(title, 48, 156);

  // The rule under the title takes its colour and thickness from the frame stroked before. It runs
  // from 48 to 592, the same width as the lines below it.
  context.beginPath();
  context.moveTo(48, 186);
  context.lineTo(592, 186);
  context.stroke();

  context.font = `400 24px ${FONTS}`;
  context.fillStyle = '#cfc8ba';
  writeLines(context, lines, { x: 48, y: 228, width: 544, lineHeight: 34 });
  return asDataURL(await canvas.convertToBlob());
}

function sharpCanvas({ width, height }: Size) {
  const sharp = emptyCanvas({ width: SHARP * width, height: SHARP * height });
  // The cover gets 1280 by 840 pixels, while all drawing goes on in units of 640 by 420.
  sharp.context.scale(SHARP, SHARP);
  return sharp;
}

function fillGround(context: OffscreenCanvasRenderingContext2D, color: string, { width, height }: Size): void {
  context.fillStyle = color;
  context.fillRect(0, 0, width, height);
}

function strokeFrame(
  context: OffscreenCanvasRenderingContext2D,
  color: string,
  inset: number,
  { width, height }: Size,
): void {
  // A stroke lies half on each side of its path: with an inset of 16 it covers 14.5 to 17.5.
  Object.assign(context, { strokeStyle: color, lineWidth: 3 });
  context.strokeRect(inset, inset, width - 2 * inset, height - 2 * inset);
}

function writeLines(
  context: OffscreenCanvasRenderingContext2D,
  lines: readonly string[],
  { x, y, width, lineHeight }: { x: number; y: number; width: number; lineHeight: number },
): void {
  // Each text starts where the one before it ended, so a wrapped one pushes the following ones
  // down.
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
  // Goes by whole characters, so a pair of surrogates is never split. If three letters fit,
  // 'abcde' is written as 'abc' and 'de'. Breaks may fall within a word, which suits Chinese text
  // without blanks.
  for (const letter of text) {
    if (letter !== '\n' && context.measureText(line + letter).width <= width) {
      line += letter;
      continue;
    }
    end();
    line = letter === '\n' ? '' : letter;
  }
  // The rest that never became too wide is written here; after a final line break there is none.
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
  // Drops any path begun before, which would otherwise be filled too. The caller does the filling.
  context.beginPath();
  context.roundRect(x, y, width, height, radius);
}
