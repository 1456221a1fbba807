/*
 * Turns a tool's stored record into a card on the canvas, and the card back into a record. A known
 * tool of version 2 gets a full card with preview, drawings and its own controls; any other gets a
 * small launcher with a button. The faces read the card's fields, its source and its running work
 * whenever they are built. Drawings in the card's units are converted later, when the project has
 * loaded and the sizes of their pictures can be read.
 */
import Konva from 'konva';
import { buildCard, cardRecord } from '../../canvas/cards/card';
import { cardFooter, cardHead, type Piece } from '../../canvas/cards/pieces';
import { amount, filled, text } from '../../canvas/cards/record-fields';
import { keepStored } from '../../canvas/cards/stored-record';
import { NODE_CARD_H } from '../../canvas/stage/constants';
import { readStoredSize } from '../../canvas/stage/media/outputs';
import type { Size } from '../../canvas/stage/media/pictures';
import { mediaNodeTransform } from '../../canvas/stage/media/sources';
import { workOn } from '../../canvas/stage/node-work/node-work';
import { projectScope } from '../../canvas/stage/project-scope';
import { redrawAround } from '../../canvas/stage/scene/redrawing-nodes';
import {
  cardPictures,
  type PictureOnCard,
  pictureTransform,
  putPicture,
} from '../../canvas/stage/textures/card-pictures';
import type { Box } from '../../canvas/stage/view/boxes';
import type { NodeRecord } from '../../contract/canvas-state';
import { clamp } from '../../contract/numbers';
import { isRecord } from '../../contract/plain';
import { paintOps } from '../drawing/paint-ops';
import { broughtOntoPicture, isOnPicture } from '../drawing/shapes';
import { strokeOn } from '../drawing/strokes';
import type { ToolFields, ToolNode } from '../tool-node';
import { saidOfSource, sourceOf } from '../tool-source';
import { type Tool, toolEditor, toolOf } from '../tools';
import { cardButton } from './buttons';
import { CARD_WIDTH, MARGIN, PICTURE_WIDTH } from './measures';
import { openToolFromNode } from './open-tool-from-node';

/** Beside the title of a card that can be opened large. */
const HINT = {
  x: CARD_WIDTH - MARGIN - 60,
  y: 16,
  width: 60,
  height: 13,
  text: '双击放大',
  tone: 'faint',
  align: 'right',
} satisfies Piece;

/**
 * Used only when a launcher's record has no usable width of its own.
 */
const LAUNCHER_WIDTH = 240;
/**
 * Both `toolCardHeight` and `face` count this below the preview. If they differed, the rows would
 * no longer fit the height reckoned for the card.
 */
const GAP = 9;

/** How high the place of a picture was on cards that did not tell, by their tool. */
const EARLIER_HEIGHTS: Readonly<Record<string, number>> = { mark: 226, inpaint: 248, panorama: 286 };

/** How high the place of a picture of this shape is. */
export function previewHeight({ width, height }: Size): number {
  // A picture of 400 by 800 would need 812 units and is held to 360; one of 600 by 400 gets 271. A
  // size of 0 by 0 gives NaN, which `||` turns into 271.
  return clamp(Math.round((PICTURE_WIDTH * height) / width) || 271, 240, 360);
}

/** What the card of a new tool takes on the canvas. */
function toolCardHeight(tool: Tool, preview: number): number {
  const { top, rows, tail } = tool.layout;
  return Math.max(NODE_CARD_H, top + preview + GAP + rows + tail);
}

/** What a record says of the card of a tool. */
export function toolFields(record: NodeRecord): ToolFields {
  const kind = text(record.toolKind) ?? '';
  // Undefined for an unknown kind, which then gets a preview height of 0 and no fields of its own.
  // What `tool.read` returns is spread last, so it replaces a common field of the same name.
  const tool = toolOf(kind);
  // Only the number 1 counts as version 1; a record without a version is read as 2.
  const version = record.inlineVersion === 1 ? 1 : 2;
  const label = text(record.label) || tool?.label || '工作台工具';
  return {
    vdToolKind: kind,
    vdToolVersion: version,
    vdToolLabel: label,
    vdToolSubtitle: text(record.subtitle) ?? '',
    vdLabel: label,
    vdSourceId: text(record.source) ?? '',
    vdDrawnOnId: text(record.drawnOn) ?? '',
    vdRefinementParentResultId: text(record.refinementParentResultId) ?? '',
    vdRefinementStableRound: amount(record.refinementStableRound) ?? 0,
    vdPreviewHeight: tool && version === 2 ? storedPreviewHeight(record) : 0,
    vdInlineTool: '',
    vdModeText: '',
    ...tool?.read(record),
  };
}

/** Makes the card of a tool, and puts it on the canvas. */
export function buildToolCard(record: NodeRecord): ToolNode {
  const fields = toolFields(record);
  // A version 1 card is handled as if its tool were unknown, although `toolFields` has already
  // read that tool's fields.
  const tool = fields.vdToolVersion === 2 ? toolOf(fields) : undefined;
  // A full card ignores the stored size: it is 430 wide, and its height follows from the layout. A
  // launcher keeps its own, so 300 by 500 stays as it is, and only a height below `NODE_CARD_H` is
  // raised.
  const card: ToolNode = buildCard(record, {
    width: tool ? CARD_WIDTH : amount(record.w) || LAUNCHER_WIDTH,
    height: tool ? toolCardHeight(tool, fields.vdPreviewHeight) : Math.max(amount(record.h) ?? 0, NODE_CARD_H),
    fields: { ...fields, vdRoom: text(record.room) ?? '', vdLineHidden: record.lineHidden === true },
    face: (card) => (tool ? face(card, tool) : launcherFace(card)),
  });
  if (tool) putPreview(card, tool);
  else putPicture(card, { ...launcherPicture(card), fit: 'contain', shows: () => shownOf(card) });
  // Comes after the card has its fields, because `describeTool` reads them from it. The raw record
  // goes along, since it may hold fields that `describeTool` knows nothing of.
  keepStored(card, record, describeTool(card));
  return card;
}

/** Its record. */
export function describeTool(card: ToolNode): NodeRecord {
  // The tool's own fields are spread last here, as in `toolFields`, so they win over the common
  // ones both in reading and in writing.
  const { width, height } = card.size();
  return {
    ...cardRecord(card),
    w: width,
    h: height,
    inlineVersion: card.vdToolVersion,
    ...filled({
      toolKind: card.vdToolKind,
      label: card.vdToolLabel,
      subtitle: card.vdToolSubtitle,
      source: card.vdSourceId,
      drawnOn: card.vdDrawnOnId,
      room: card.vdRoom,
      refinementParentResultId: card.vdRefinementParentResultId,
      refinementStableRound: card.vdRefinementStableRound,
      inlinePreview: card.vdPreviewHeight && { w: PICTURE_WIDTH, h: card.vdPreviewHeight },
      lineHidden: card.vdLineHidden,
    }),
    ...toolOf(card)?.write(card),
  };
}

/** What was drawn stays where it was, so the place of the picture keeps its size. */
function storedPreviewHeight({ toolKind, inlinePreview, inlineOps, markCameras }: NodeRecord): number {
  // A stored height may lie between 200 and 420, a wider range than `previewHeight` gives, so that
  // a card already saved at 200 is not resized under its drawings.
  const stored = isRecord(inlinePreview) && amount(inlinePreview.h);
  if (stored) return clamp(Math.round(stored), 200, 420);
  // Drawings can lie on the card itself or under each camera, and one op in either place is
  // enough. Entries that are no objects simply yield no ops.
  const drawn = [inlineOps, ...(Array.isArray(markCameras) ? markCameras.map((camera) => camera?.ops) : [])];
  const isDrawnOn = drawn.some((ops) => Array.isArray(ops) && ops.length > 0);
  // A card that was drawn on, but whose tool is not in the table, falls through to the 271 of a
  // 3:2 picture, like one without drawings.
  return (isDrawnOn && EARLIER_HEIGHTS[String(toolKind)]) || previewHeight({ width: 3, height: 2 });
}

function shownOf(card: ToolNode): PictureOnCard {
  // The source is looked up on each call, so a card that came before its picture can find it
  // later; until then `nodeId` is undefined.
  return { src: '', nodeId: sourceOf(card)?.vdId };
}

/** Between the head and the button. */
function launcherPicture(card: ToolNode): Box {
  const { width, height } = card.size();
  // On a card of 300 by 500 this is 276 by 394 and ends at 452, above the button that starts at
  // 466.
  return { x: MARGIN, y: 58, width: width - 2 * MARGIN, height: height - 106 };
}

function putPreview(card: ToolNode, tool: Tool): void {
  putPicture(card, {
    x: MARGIN,
    y: tool.layout.top,
    width: PICTURE_WIDTH,
    height: card.vdPreviewHeight,
    fit: 'contain',
    cornerRadius: 8,
    // What `tool.shows` returns is spread after this, so a tool can replace the source or any
    // other of these settings.
    shows: () => shownOf(card),
    ...tool.shows?.(card),
  });
  if (!tool.drawing) return;
  // Konva draws children in the order they were added, so this has to follow the picture to lie
  // over it. It does not listen, so presses reach what is below.
  card.add(new Konva.Shape({ listening: false, sceneFunc: (context) => drawOps(context._context, card, tool) }));
  // A picture may be put on the canvas after its card, so converting waits for the whole project.
  // The card is returned without waiting for it.
  void projectScope()?.loaded.then(() => settleOps(card, tool));
}

function drawOps(pen: CanvasRenderingContext2D, card: ToolNode, { drawing }: Tool): void {
  // Ops are stored in the picture's own terms, so without its transform there is no place to paint
  // them.
  const [picture] = cardPictures(card);
  const onto = picture && pictureTransform(picture);
  if (!onto || !drawing) return;
  // Ops still in the card's units are left out, since the picture's transform would put them in
  // the wrong place; they appear once `settleOps` has converted them.
  const ops = [...drawing.read(card).filter(isOnPicture), ...strokeOn(card)];
  paintOps(pen, ops, { onto, unit: 1, isArea: drawing.isArea });
}

/** What earlier versions have drawn on the card's units is brought onto the pictures, once all of them are on the canvas. */
async function settleOps(card: ToolNode, { drawing }: Tool): Promise<void> {
  // The first pass only looks: it hands the ops back as they are, drops the result and notes the
  // ids whose ops are not all on the picture. An empty list passes `every` and is not noted.
  const earlier = new Set<string>();
  drawing?.change(card, (ops, id) => {
    if (!ops.every(isOnPicture)) earlier.add(id);
    return [...ops];
  });
  const pictures = new Map<string, Parameters<typeof broughtOntoPicture>[1]>();
  for (const id of earlier) {
    // One card can hold drawings for several pictures, so each id is put in place of the card's
    // own source to find its node.
    const source = sourceOf({ ...card, vdSourceId: id });
    const size = source && (await readStoredSize(source));
    // Without a known size nothing can be converted, so those ops stay stored as they were.
    if (size?.width && size.height) pictures.set(id, { size, turned: mediaNodeTransform(source) });
  }
  // Reading the sizes takes time, and the card may have been removed meanwhile, so its stage is
  // checked only now.
  if (!drawing || !pictures.size || !card.getStage()) return;
  const place = { width: PICTURE_WIDTH, height: card.vdPreviewHeight };
  // The ops are read again and not taken from the first pass, so a stroke added while the sizes
  // were being read is not lost.
  const settled = drawing.change(card, (ops, id) => {
    const picture = pictures.get(id);
    return picture ? broughtOntoPicture(ops, picture, place) : [...ops];
  });
  redrawAround([card], () => Object.assign(card, settled));
}

function face(card: ToolNode, tool: Tool): Piece[] {
  const { top } = tool.layout;
  const place = { x: MARGIN, y: top, width: PICTURE_WIDTH, height: card.vdPreviewHeight };
  const y = top + card.vdPreviewHeight + GAP;
  // With a source this is the loading text; without one it is the reason why the source is
  // missing, and failing that the invitation to connect a picture.
  const state = sourceOf(card)
    ? (tool.loading ?? '正在载入图片预览…')
    : saidOfSource(card) || (tool.invitation ?? '从左侧端口连接图片，或把图片拖到这里');
  // Running work is told before the mode text, and that before the tool's own footer. A tool with
  // `saysOnFace` gets no footer at all.
  const said = !tool.saysOnFace && (workOn(card)?.words || card.vdModeText || tool.footer?.(card));
  const canOpen = !tool.headWidth && !!toolEditor(card);
  // This leaves 370 units for the head, or 310 beside the hint. A tool that sets `headWidth` uses
  // that instead and shows no hint.
  const width = CARD_WIDTH - 48 - MARGIN - (canOpen ? HINT.width : 0);
  return [
    ...cardHead({
      title: card.vdToolLabel,
      detail: tool.detail?.(card) || card.vdToolSubtitle || tool.subtitle,
      icon: tool.icon,
      width: tool.headWidth ?? width,
    }),
    ...(canOpen ? [HINT] : []),
    { ...place, radius: 8, fill: 'raised' },
    { ...place, y: top + place.height / 2 - 6, height: 13, text: state, tone: 'faint', align: 'center' },
    ...tool.face(card, y),
    ...(said ? [cardFooter(said, tool.footerWidth ?? PICTURE_WIDTH, card.height())] : []),
  ];
}

/** A tool that works elsewhere, or that this version does not know. */
function launcherFace(card: ToolNode): Piece[] {
  // The tool can be known here, as on a version 1 card, and then lends its icon; otherwise the
  // icon is `mark`.
  const { width, height } = card.size();
  const tool = toolOf(card);
  return [
    ...cardHead({
      title: card.vdToolLabel,
      detail: card.vdToolSubtitle,
      icon: tool?.icon ?? 'mark',
      width: width - 62,
    }),
    { ...launcherPicture(card), radius: 8, fill: 'raised' },
    ...cardButton({
      x: width - 66,
      y: height - 34,
      width: 52,
      height: 24,
      text: '打开',
      isMain: true,
      // The button stays active without a picture or an editor, because `openToolFromNode` then
      // tells the user what is lacking.
      press: () => openToolFromNode(card),
    }),
    cardFooter('双击也可打开', width - 90, height),
  ];
}
