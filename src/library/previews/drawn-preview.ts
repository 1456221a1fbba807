/*
 * Draws the JPEG previews that stand for library entries, and lends its blank canvas and node
 * boxes to other previews. A workflow's records are first fitted into a fixed area; then edges,
 * boxes, name and counts are painted in that order on one canvas, so that later layers cover
 * earlier ones. A workflow without nodes becomes a card of words instead. All text passes through
 * one function, which sets the font before it measures and breaks lines.
 */
import { linesOf } from '../../canvas/cards/lines';
import { number, text } from '../../canvas/cards/record-fields';
import type { WorkflowTemplate } from '../../canvas/editing/copies/templates';
import { SELECT_BLUE } from '../../canvas/stage/constants';
import { type Box, unionOf } from '../../canvas/stage/view/boxes';
import type { NodeRecord } from '../../contract/canvas-state';
import { PREVIEW_QUALITY } from './small-picture';

export const PREVIEW_SIZE = { width: 720, height: 420 };

/** Where a workflow is drawn, below its name. */
const AREA = { x: 50, y: 80, width: 620, height: 300 };

/**
 * Width and height are in world units and give way to the record's own; the two colours are all
 * that drawNode takes.
 */
interface KindLook {
  width: number;
  height: number;
  fill: string;
  line: string;
}

/**
 * Serves a type that has no entry in LOOKS, and is the base of the entries that change only the
 * colours.
 */
const USUAL: KindLook = { width: 240, height: 120, fill: '#e9e7e2', line: '#5f5b55' };

/** Each kind's size where its record names none, and its colours: previews look the same in both themes. */
const LOOKS = new Map<string, KindLook>([
  ['generator', { width: 430, height: 190, fill: '#dbe7f0', line: '#56788f' }],
  ['image', { width: 430, height: 130, fill: '#ebe6df', line: '#6f675e' }],
  ['variant', { width: 240, height: 150, fill: '#e7eee8', line: '#5e7864' }],
  ['material', { width: 240, height: 140, fill: '#f1e7d8', line: '#8a6845' }],
  ['light', { width: 240, height: 140, fill: '#f5efc9', line: '#887b2e' }],
  ['param', { width: 240, height: 130, fill: '#e5e7ee', line: '#5f6686' }],
  ['tool', { width: 240, height: 130, fill: '#e8e1ef', line: '#6f5b86' }],
  ['layout', { width: 240, height: 160, fill: '#e2eceb', line: '#4f7470' }],
  ['soft', { width: 240, height: 150, fill: '#f0e3df', line: '#8a5d55' }],
  ['error', { ...USUAL, fill: '#f3dddd', line: '#945050' }],
  ['note', { ...USUAL, fill: '#efeee8', line: '#716f66' }],
  ['collapsed', { ...USUAL, fill: '#e1e9ec', line: '#557582' }],
]);

/** How a text is written: where its line begins, and how wide it may be. */
interface Written {
  x: number;
  y: number;
  width: number;
  size: number;
  weight: number;
  color: string;
  family?: 'Sans' | 'Serif';
  lines?: number;
  /**
   * Distance between baselines. Left out, it is 0, so a text of more than one line has to name it.
   */
  lineHeight?: number;
}

/** The nodes of a workflow as boxes, with the edges between them. */
export function buildWorkflowPreviewDataURL(template: WorkflowTemplate | null | undefined, title = ''): string {
  if (!template?.nodes.length) return assetPreviewPlaceholder(title, '还没有节点内容', 'workflow');
  const { canvas, pen } = blankPreview();
  const boxes = boxesIn(template.nodes);
  pen.strokeStyle = SELECT_BLUE;
  pen.lineWidth = 2;
  // Edges come before the boxes, so that a box covers a line that crosses it.
  for (const { from, to } of template.edges) {
    const [start, end] = [boxes.get(from), boxes.get(to)];
    // An edge can name a node that the template does not hold; without a box at both ends it is
    // skipped.
    if (!start || !end) continue;
    const [x1, y1, x2, y2] = [start.x + start.width, start.y + start.height / 2, end.x, end.y + end.height / 2];
    pen.beginPath();
    pen.moveTo(x1, y1);
    // The control points lie 34 pixels out sideways, so the curve leaves the right side and enters
    // the left side level.
    pen.bezierCurveTo(x1 + 34, y1, x2 - 34, y2, x2, y2);
    pen.stroke();
  }
  for (const record of template.nodes) {
    const box = boxes.get(record.id);
    if (box) drawNode(pen, record, box);
  }
  write(pen, title || '工作流资产', {
    x: 50,
    y: 43,
    width: 600,
    size: 25,
    weight: 700,
    color: '#272522',
    family: 'Serif',
  });
  const count = `${template.nodes.length} 个节点 · ${template.edges.length} 条连线`;
  write(pen, count, { x: 50, y: 63, width: 600, size: 12, weight: 400, color: '#8b857d' });
  return canvas.toDataURL('image/jpeg', PREVIEW_QUALITY);
}

/** What stands for an entry without any picture. */
export function assetPreviewPlaceholder(title: string, subtitle: string, kind: 'workflow' | 'asset'): string {
  const { canvas, pen } = blankPreview();
  const isWorkflow = kind === 'workflow';
  const ground = pen.createLinearGradient(0, 0, PREVIEW_SIZE.width, PREVIEW_SIZE.height);
  ground.addColorStop(0, '#f3eee5');
  ground.addColorStop(1, '#dbe3e5');
  pen.fillStyle = ground;
  pen.fillRect(0, 0, PREVIEW_SIZE.width, PREVIEW_SIZE.height);
  pen.fillStyle = SELECT_BLUE;
  pen.fillRect(48, 48, 54, 5);
  const name = title || (isWorkflow ? '工作流资产' : '通用资产');
  write(pen, name, { x: 48, y: 126, width: 620, size: 42, weight: 700, color: '#272522', family: 'Serif' });
  // Up to four lines, with baselines at 174, 204, 234 and 264, which stay clear of the footer at
  // 370.
  write(pen, subtitle, {
    x: 48,
    y: 174,
    width: 620,
    size: 18,
    weight: 400,
    color: '#68635d',
    lines: 4,
    lineHeight: 30,
  });
  const footer = isWorkflow ? 'VIRDA WORKFLOW ASSET' : 'VIRDA REUSABLE ASSET';
  write(pen, footer, { x: 48, y: 370, width: 620, size: 12, weight: 500, color: '#8f8981' });
  return canvas.toDataURL('image/jpeg', PREVIEW_QUALITY);
}

/**
 * Setting the size clears a canvas and its pen, so it comes first. The ground is filled because
 * JPEG has no transparency: unpainted parts would turn black. Throws where there is no 2D context.
 */
export function blankPreview(): { canvas: HTMLCanvasElement; pen: CanvasRenderingContext2D } {
  const canvas = Object.assign(document.createElement('canvas'), PREVIEW_SIZE);
  const pen = canvas.getContext('2d');
  if (!pen) throw new Error('无法生成预览图');
  pen.fillStyle = '#f5f1ea';
  pen.fillRect(0, 0, PREVIEW_SIZE.width, PREVIEW_SIZE.height);
  return { canvas, pen };
}

/** Where each node is drawn, by its id. */
function boxesIn(nodes: readonly NodeRecord[]): Map<string, Box> {
  const boxes = nodes.map(({ id, type, x, y, w, h, vdW, vdH }) => {
    const look = LOOKS.get(type) ?? USUAL;
    // A size of 0 counts as missing, and the next source is tried: w, then vdW, then the look.
    const width = number(w) || number(vdW) || look.width;
    const height = number(h) || number(vdH) || look.height;
    return { id, x: number(x) ?? 0, y: number(y) ?? 0, width, height };
  });
  const all = unionOf(boxes) ?? AREA;
  // One scale for both directions keeps the proportions, and the smaller one makes everything fit.
  // It can also enlarge: a lone node of 240 by 120 gets min(2.58, 2.5) = 2.5, so it is drawn 600
  // by 300 from x 60, y 80.
  const scale = Math.min(AREA.width / Math.max(1, all.width), AREA.height / Math.max(1, all.height));
  const left = AREA.x + (AREA.width - all.width * scale) / 2;
  const top = AREA.y + (AREA.height - all.height * scale) / 2;
  // The least size applies after scaling: in a workflow 12000 wide the scale is about 0.052, and a
  // node of 240 would shrink to 12.4 pixels but is drawn 24 wide.
  return new Map(
    boxes.map(({ id, x, y, width, height }) => [
      id,
      {
        x: left + (x - all.x) * scale,
        y: top + (y - all.y) * scale,
        width: Math.max(24, width * scale),
        height: Math.max(18, height * scale),
      },
    ]),
  );
}

/** A node as a box in the colours of its kind. */
export function drawNode(
  pen: CanvasRenderingContext2D,
  { type, label }: { type: string; label?: unknown },
  { x, y, width, height }: Box,
): void {
  const { fill, line } = LOOKS.get(type) ?? USUAL;
  pen.beginPath();
  pen.roundRect(x, y, width, height, 8);
  pen.fillStyle = fill;
  pen.fill();
  pen.strokeStyle = line;
  pen.lineWidth = 1.5;
  pen.stroke();
  // 8% of the width, held between 8 and 13 pixels: a box of 120 gets 9.6.
  const size = Math.max(8, Math.min(13, width * 0.08));
  // This y is a baseline, so at least 14 pixels keep the letters below the top edge of a low box.
  const at = { x: x + 6, y: y + Math.max(14, height * 0.38) };
  write(pen, text(label) || type || '节点', { ...at, width: width - 12, size, weight: 600, color: line });
}

function write(pen: CanvasRenderingContext2D, words: string, how: Written): void {
  const { x, y, width, size, weight, color, family = 'Sans', lines = 1, lineHeight = 0 } = how;
  // Has to come before linesOf, since measureText goes by the pen's current font.
  pen.font = `${weight} ${size}px "VIRDA ${family}", "VIRDA Sans", ${family === 'Serif' ? 'serif' : 'sans-serif'}`;
  pen.fillStyle = color;
  const set = linesOf(words, width, (part) => pen.measureText(part).width, lines);
  for (const [place, line] of set.entries()) pen.fillText(line, x, y + place * lineHeight);
}
