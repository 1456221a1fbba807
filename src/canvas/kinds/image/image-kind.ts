/*
 * Translates between a stored record and a live picture node, and tells the canvas how to build,
 * write, copy, show and list such nodes. A node starts from its picture or from a placeholder;
 * either way `asStored` notes the record next to what `recordOf` makes of the new node, and
 * writing compares against that. Nodes whose full size is only assumed are kept in `guessed`, and
 * their size stays out of what is written. The first picture that knows its original's size ends
 * that state in `takeFullSize`.
 */
import type { NodeRecord } from '../../../contract/canvas-state';
import { isRecord } from '../../../contract/plain';
import { recordedTurn } from '../../../contract/turned';
import { modelNameIn } from '../../../providers/registry/model-names';
import { KIND_TRAITS } from '../../cards/kind-traits';
import { amount, filled, number, text } from '../../cards/record-fields';
import { keepStored, storedUnlessChanged } from '../../cards/stored-record';
import { isPicture, type Picture, placeholderPicture, type Size } from '../../stage/media/pictures';
import { getSourcePreviewImage } from '../../stage/media/runtimes';
import type { NodeKind } from '../../stage/node-kinds';
import { imageBadges } from './image-badges';
import { describeImage } from './image-description';
import { buildImageNode, cardWidth, type ImageNode, imageMark, imageNodeOf, pictureName } from './image-node';
import { upscaleSummary } from './upscale-texts';
import { openLightbox } from './viewer/lightbox';

/** The size of a picture of which nothing is known yet. */
const UNKNOWN_EDGE = 1024;

/** What a node that is built with its picture shows first; sharper ones follow. */
const FIRST_EDGE = 256;

/** Nodes whose record does not say how large their picture is. */
const guessed = new WeakSet<ImageNode>();

export const imageKind: NodeKind<ImageNode> = {
  ...KIND_TRAITS.image,
  type: 'image',

  // A placeholder is returned at once, a real picture as a promise, so callers have to handle
  // both. A record without a source gets the placeholder even when media are not deferred.
  build: (record, { deferMedia }) => (deferMedia || !record.src ? withPlaceholder(record) : withPicture(record)),

  // `imageNodeOf` replaces the default builder here, so the recalled node joins neither the layer
  // nor the node list.
  recall: (record) => withPlaceholder(record, imageNodeOf),

  write: (node) => storedUnlessChanged(node, recordOf(node)),

  // Only keys that the record has are renewed; a copy gains no empty `source` or `workedOn`.
  remapIds: (record, newId) => ({
    ...record,
    ...('source' in record && { source: newId(record.source) }),
    ...('workedOn' in record && { workedOn: newId(record.workedOn) }),
    ...(isRecord(record.generationContext) && { generationContext: withNewIds(record.generationContext, newId) }),
  }),

  mark: imageMark,

  badges: imageBadges,

  open: openLightbox,

  pictures: {
    isMedia: true,

    picture: ({ vdSrc }) => vdSrc ?? '',

    fullSize: sizeOf,

    element(node) {
      const shown = node.image();
      return isPicture(shown) ? shown : undefined;
    },

    // A sharper picture that arrives later changes only what is shown. The card's width follows a
    // picture only while the size is a guess.
    showElement(node, picture) {
      node.image(picture);
      if (guessed.has(node)) takeFullSize(node, picture);
    },

    // The node may have been given another picture since; the name then belongs to the old address
    // and is dropped.
    stored(node, address, name) {
      if (node.vdSrc === address) node.vdSrc = name;
    },

    // Works on the bare record, without building a node, so each field is checked here for its
    // type.
    recorded(record) {
      const fileName = text(record.fileName) ?? '';
      return {
        source: text(record.src) ?? '',
        label: pictureName({ vdLabel: text(record.label), vdFileName: fileName }) || '图片',
        turned: recordedTurn(record),
        size: recordedSize(record),
        room: text(record.room) ?? '',
        isFinal: !!record.star,
        isFavorite: !!record.favorite,
        words: [...resultWords(record.generationContext), fileName, modelNameIn(record.generationContext)],
      };
    },

    viewed: (node) => [{ label: pictureName(node) || '画布图片', detail: upscaleSummary(node.vdUpscale, true) }],

    listed(node) {
      const { vdFileName, vdOw, vdOh, vdRecipe, vdGenerationContext: made } = node;
      const name = pictureName(node) || '图片';
      return {
        title: name,
        detail: `原始 ${vdOw}×${vdOh}`,
        words: ['图片', ...resultWords(made), vdFileName, modelNameIn(made) || modelNameIn(vdRecipe)],
        fileName: name,
      };
    },
  },

  words: { describe: describeImage },
};

/** Renderings are found by what cards of several are called, too. */
function resultWords(made: unknown): string[] {
  return made ? ['生成', '变体卡'] : [];
}

/** How a copy was made: from the copies of what its original was made from, as far as these were copied along. */
function withNewIds(made: Record<string, unknown>, newId: (id: unknown) => unknown): Record<string, unknown> {
  // Every value of the context goes through `newId`, a prompt as much as a node's id. `newId`
  // therefore has to hand back unchanged whatever is not an id.
  const renew = (value: unknown) => (Array.isArray(value) ? value.map(newId) : newId(value));
  return Object.fromEntries(Object.entries(made).map(([name, value]) => [name, renew(value)]));
}

function sizeOf(node: ImageNode): Size | undefined {
  return guessed.has(node) ? undefined : { width: node.vdOw, height: node.vdOh };
}

/**
 * The order of the keys is the order in which they are saved. `x` and `y` stand outside `filled`
 * because 0 is a valid place that must be written; a scale of 1 and an empty list of versions turn
 * into falsy values and are left out.
 */
function recordOf(node: ImageNode): NodeRecord {
  const { width: ow, height: oh } = sizeOf(node) ?? {};
  const { x = 0, y = 0, rotation = 0, scaleX = 1, scaleY = 1, width = 0, height = 0 } = node.getAttrs();
  return {
    id: node.vdId,
    type: node.vdType,
    ...filled({
      src: node.vdSrc,
      label: node.vdLabel,
      star: node.vdStar,
      favorite: node.vdFavorite,
      toolKind: node.vdToolKind,
      upscale: node.vdUpscale,
      source: node.vdSourceId,
      workedOn: node.vdWorkedOnId,
      generationContext: node.vdGenerationContext,
      imageVersions: node.vdImageVersions.length && node.vdImageVersions,
      confirmed: node.vdConfirmed,
      room: node.vdRoom,
      fileName: node.vdFileName,
    }),
    x: Math.round(x),
    y: Math.round(y),
    ...filled({
      w: Math.round(width),
      h: Math.round(height),
      ow,
      oh,
      rotation: Math.round(rotation),
      sx: scaleX !== 1 && scaleX,
      sy: scaleY !== 1 && scaleY,
      stack: node.vdStack,
    }),
  };
}

/**
 * Each missing edge is replaced by itself: a record with only `w: 560` counts as 560×1024, which
 * makes a card 223 wide. Such a node has to be in `guessed` before `asStored` runs, or the noted
 * form would hold a size that later ones lack, and the untouched node would seem changed.
 */
function withPlaceholder(record: NodeRecord, make = buildImageNode): ImageNode {
  const full = recordedSize(record);
  const width = amount(record.ow) || amount(record.w) || UNKNOWN_EDGE;
  const height = amount(record.oh) || amount(record.h) || UNKNOWN_EDGE;
  const node = make(record, placeholderPicture(), full ?? { width, height });
  node.vdLodQuality = 'placeholder';
  if (!full) guessed.add(node);
  return asStored(node, record);
}

/** Fails when the picture cannot be read. */
async function withPicture(record: NodeRecord): Promise<ImageNode> {
  const picture = await getSourcePreviewImage(String(record.src), FIRST_EDGE);
  if (!picture) throw new Error('图片加载失败');
  // Without a recorded size, `undefined` lets `imageNodeOf` measure the loaded picture instead.
  const node = buildImageNode(record, picture, recordedSize(record));
  node.vdLodQuality = FIRST_EDGE;
  return asStored(node, record);
}

/** The size of the stored picture. A thumbnail's own is rounded, and a card made from it a little too wide. */
function recordedSize({ ow, oh }: NodeRecord): Size | undefined {
  // One edge alone is worth nothing: both must be usable, or the size counts as unknown.
  const [width, height] = [amount(ow), amount(oh)];
  return width && height ? { width, height } : undefined;
}

function asStored(node: ImageNode, record: NodeRecord): ImageNode {
  // A missing or zero factor becomes 1, while a negative one is kept and mirrors the card. The
  // scale must be set before the node's form is noted, or it would look like a later change.
  if (record.sx || record.sy) node.scale({ x: number(record.sx) || 1, y: number(record.sy) || 1 });
  keepStored(node, record, recordOf(node));
  return node;
}

/**
 * The first picture that knows how large its original is settles the card's width. That is no change of the user's:
 * nothing is to be saved.
 */
function takeFullSize(node: ImageNode, { _vdNaturalWidth: width, _vdNaturalHeight: height }: Picture): void {
  // A picture that does not know its original's size leaves the node a guess, so a later one can
  // still settle it.
  if (!width || !height) return;
  // Taken before anything changes: this is what would be saved now, including a move the user has
  // already made. It is then noted as the stored form of the resized node.
  const record = imageKind.write(node);
  guessed.delete(node);
  node.vdOw = width;
  node.vdOh = height;
  node.width(cardWidth(width, height));
  keepStored(node, record, recordOf(node));
}
