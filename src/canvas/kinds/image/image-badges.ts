import { clonePlain } from '../../../contract/plain';
import { glyphPath } from '../../../shell/icons';
import { paintPieces } from '../../cards/paint-pieces';
import { colorOf } from '../../cards/tones';
import { typeset } from '../../cards/typesetting';
import type { CanvasNode } from '../../stage/canvas-node';
import type { Badge } from '../../stage/node-looks';
import { placedBadges } from '../../stage/scene/badges';
import { type ImageNode, isImageNode } from './image-node';
import type { UpscaleMetadata } from './upscale-metadata';
import { upscaleFactor, upscaleSummary } from './upscale-texts';

const NONE: readonly Badge[] = [];

const STAR: Badge = {
  side: 'right',
  width: 20,
  height: 20,
  inset: 4,
  growsWithCard: true,
  tip: '定稿',
  draw(pen) {
    const star = glyphPath('star');
    pen.scale(20 / 24, 20 / 24);
    // Its edge is seen on white walls, too.
    Object.assign(pen, { shadowColor: 'rgba(0, 0, 0, 0.5)', shadowBlur: 6 });
    Object.assign(pen, { strokeStyle: 'rgba(60, 40, 0, 0.55)', lineWidth: 3, lineJoin: 'round' });
    pen.stroke(star);
    pen.shadowColor = 'transparent';
    pen.fillStyle = '#E8C468';
    pen.fill(star);
  },
};

/** Whether a picture is final, and how far it has been enlarged. */
export function imageBadges({ vdStar, vdUpscale }: ImageNode): readonly Badge[] {
  if (!vdStar && !vdUpscale) return NONE;
  return [...(vdStar ? [STAR] : []), ...(vdUpscale ? [upscaleBadge(vdUpscale)] : [])];
}

/** How far a picture has been enlarged, and the badge that says so, in pixels of the stage; null for what is none. */
export function upscaleStateOf(node: CanvasNode | undefined) {
  if (!node || !isImageNode(node)) return null;
  const { vdUpscale: upscale } = node;
  const placed = upscale && placedBadges(node).find(({ badge }) => badge.tip === upscaleSummary(upscale, true));
  if (!placed) return { upscale: clonePlain(upscale) ?? null, badge: null };
  const { x, y, width, height } = placed.box;
  const [left, top] = [Math.round(x), Math.round(y)];
  const size = { width: Math.round(width), height: Math.round(height) };
  return {
    upscale: clonePlain(upscale),
    badge: { visible: true, text: upscaleFactor(upscale), x: left, y: top, ...size },
  };
}

/** A sharpened picture has a spark behind the number. */
const SPARK = new Path2D('M5 0 6.3 3.7 10 5 6.3 6.3 5 10 3.7 6.3 0 5 3.7 3.7z');

function upscaleBadge(upscale: UpscaleMetadata): Badge {
  const words = {
    x: 6,
    y: 3.75,
    width: 80,
    height: 12,
    text: upscaleFactor(upscale),
    isBold: true,
    tone: '#ffffff',
  } as const;
  const textWidth = typeset(words)[0]?.width ?? 0;
  const width = Math.ceil(textWidth + (upscale.sharpened ? 25 : 12));
  return {
    side: 'right',
    width,
    height: 18,
    inset: 6,
    tip: upscaleSummary(upscale, true),
    draw(pen) {
      // To be read on any photograph, bright or dark.
      paintPieces(pen, [{ x: 0, y: 0, width, height: 18, radius: 6, fill: 'rgba(0, 0, 0, 0.42)' }, words], 1);
      if (!upscale.sharpened) return;
      pen.translate(textWidth + 9, 4);
      pen.fillStyle = colorOf('warn');
      pen.fill(SPARK);
    },
  };
}
