/*
 * Describes the tool card on which a panorama is seen from within, turned by dragging, magnified
 * by the wheel and handed on to repair. The direction of view lives in fields on the card: lookOf
 * reads them, and lookAt writes them and has the card redrawn. Each painting in turn notes on the
 * card whether the view from within succeeded, and the wheel depends on that note.
 */
import type { Piece } from '../../canvas/cards/pieces';
import { SELECT_BLUE } from '../../canvas/stage/constants';
import { redrawNodes } from '../../canvas/stage/scene/redrawing-nodes';
import { cardButton } from '../card/buttons';
import { CARD_WIDTH, MARGIN, PICTURE_WIDTH } from '../card/measures';
import type { ToolNode } from '../tool-node';
import { saidOfSource, sourceOf } from '../tool-source';
import { type Tool, toolEditor } from '../tools';
import { renderInlinePanoramaPreview, timesLonger } from './preview/inline-preview';
import { FRONT, type Look, nearer, pulled } from './preview/look';
import { openPanoramaRepair } from './repair/repair-dialog';

/** Where the user looks in the panorama on a card. It is not stored. */
interface Looking {
  vdPanoramaYaw: number;
  vdPanoramaPitch: number;
  vdPanoramaFov: number;
  /** Whether the card shows it from within: without a graphics context, it lies flat. */
  vdPanoramaProjection: boolean;
}

type PanoramaNode = ToolNode<Looking>;

const TOP = 56;

/** The user looks around in a panorama, and has it repaired. */
export const panoramaTool: Tool<Looking> = {
  kind: 'panorama',
  label: '360° 全景',
  subtitle: '720° 球面环视与缩放',
  icon: 'panorama',
  offered: { island: { section: 'improve' } },
  layout: { top: TOP, rows: 25, tail: 32 },
  previewHeight: 286,
  withoutMarks: true,
  // Takes nothing from a stored record, so a card that is loaded looks to the front. The
  // projection counts as working until a painting says otherwise.
  read: () => ({ ...fieldsOf(FRONT), vdPanoramaProjection: true }),
  write: () => ({}),
  loading: '正在载入全景预览…',
  invitation: '',
  // The invitation stands in the empty picture area, so it gives way as soon as there is a source
  // or something to say about a missing one.
  face: (card, y) => [...(sourceOf(card) || saidOfSource(card) ? [] : invitation(card)), ...buttons(card, y)],
  footer(card) {
    if (!sourceOf(card)) return saidOfSource(card) || '尚未连接全景图 · 从左侧端口接入';
    return `720° 球面预览 · 滚轮缩放${toolEditor(card) ? ' · 双击进入 VR' : ''}`;
  },
  shows(card) {
    // Worked out anew at each call, as the height of the preview belongs to the card.
    const box = { x: MARGIN, y: TOP, width: PICTURE_WIDTH, height: card.vdPreviewHeight };
    return {
      fit: 'cover',
      cornerRadius: 8,
      inside: {
        times: () => timesLonger(lookOf(card), box),
        paint(pen, picture, turned) {
          const panorama = { picture, turned, look: lookOf(card) };
          // Kept for turnWheel, which leaves the wheel alone while the picture lies flat.
          card.vdPanoramaProjection = renderInlinePanoramaPreview(pen, box, panorama, card);
        },
      },
    };
  },
  pressPicture(card, from) {
    if (!sourceOf(card)) return undefined;
    // The look at the moment of pressing. Each move is reckoned from it with the whole distance:
    // after moves to 100 and then 150 pixels the pull is 150, not 250.
    const begun = lookOf(card);
    return (to) => lookAt(card, pulled(begun, to.x - from.x, to.y - from.y));
  },
  turnWheel(card, notches) {
    // False tells the caller that the wheel was not used here.
    if (!card.vdPanoramaProjection || !sourceOf(card)) return false;
    lookAt(card, nearer(lookOf(card), notches));
    return true;
  },
};

function lookOf({ vdPanoramaYaw: yaw, vdPanoramaPitch: pitch, vdPanoramaFov: fov }: PanoramaNode): Look {
  return { yaw, pitch, fov };
}

function fieldsOf({ yaw, pitch, fov }: Look) {
  return { vdPanoramaYaw: yaw, vdPanoramaPitch: pitch, vdPanoramaFov: fov };
}

function lookAt(card: PanoramaNode, look: Look): void {
  Object.assign(card, fieldsOf(look));
  redrawNodes([card]);
}

function buttons(card: PanoramaNode, y: number): Piece[] {
  // Both buttons need a picture, so they are off together when there is no source.
  const isOff = !sourceOf(card);
  return [
    ...cardButton({
      ...{ x: MARGIN, y, width: 86, height: 25 },
      text: '回到正面',
      isOff,
      press: () => lookAt(card, FRONT),
    }),
    ...cardButton({
      ...{ x: 108, y, width: 104, height: 25 },
      text: '修复全景',
      isMain: true,
      isOff,
      press: () => openPanoramaRepair(card),
    }),
    { x: 224, y: y + 7, width: CARD_WIDTH - 236, height: 13, text: '拖动环视 · 滚轮缩放', tone: 'faint' },
  ];
}

function invitation({ vdPreviewHeight }: PanoramaNode): Piece[] {
  const line = { x: MARGIN, width: PICTURE_WIDTH, align: 'center' } as const;
  // With a preview height of 286 the middle is 56 + 143 = 199, which puts the icon at 157, the
  // title at 193 and the hint at 213.
  const middle = TOP + vdPreviewHeight / 2;
  return [
    { x: CARD_WIDTH / 2 - 12, y: middle - 42, width: 24, height: 24, icon: 'panorama', tone: SELECT_BLUE },
    { ...line, y: middle - 6, height: 14, text: '连接全景图后在此预览', size: 12, isBold: true },
    { ...line, y: middle + 14, height: 13, text: '从左侧端口接入，或拖入 2:1 全景图', tone: 'faint' },
  ];
}
