/*
 * Builds picture nodes from records, writes them back and exchanges the pixels they show. A node
 * starts with a placeholder, and its record is kept beside a description of the node as built;
 * writing hands over a fresh description to compare with that one. Pixels come from the stored
 * file through one loader, which also corrects the node's size when the file disagrees with the
 * record. Whoever changes a node without a change by the user has to keep record and description
 * in step.
 */
import type { NodeRecord } from '../../../contract/canvas-state';
import {
  displayCopy,
  isPicture,
  loadReduced,
  type Picture,
  pictureAddress,
  placeholderPicture,
} from '../../engine/media/pictures';
import type { NodeKind } from '../../engine/node-kinds';
import { projectScope } from '../../engine/project-scope';
import { cardBorder } from '../card-shell';
import { amount, filled, number } from '../record-fields';
import { keepStored, storedUnlessChanged } from '../stored-record';
import { buildImageNode, cardWidth, type ImageNode } from './image-node';

/** The size of a picture of which nothing is known yet. */
const UNKNOWN_EDGE = 1024;

export const imageKind: NodeKind<ImageNode> = {
  type: 'image',

  build(record, { deferMedia }) {
    // The picture's own edge comes first, then the card's, then 1024.
    const width = amount(record.ow) || amount(record.w) || UNKNOWN_EDGE;
    const height = amount(record.oh) || amount(record.h) || UNKNOWN_EDGE;
    const node = buildImageNode(record, placeholderPicture(), { width, height });
    // One factor may be missing, as a scale of 1 is not described: sx 1.5 alone gives 1.5 across
    // and 1 down.
    if (record.sx || record.sy) node.scale({ x: number(record.sx) || 1, y: number(record.sy) || 1 });
    node.vdLodQuality = 'placeholder';
    // After the scale is set, so that the description kept is that of the finished node.
    keepStored(node, record, describe(node));
    return deferMedia ? node : withPicture(node);
  },

  write: (node) => storedUnlessChanged(node, describe(node)),

  async showTexture(node, pixels) {
    const picture = await storedPicture(node, pixels);
    if (picture) node.image(picture);
  },

  // Loads first and changes nothing yet. The answer puts the picture in at once and returns the
  // way back; what was shown is read at that moment, as it may have changed during the loading.
  async lendTexture(node, pixels) {
    const picture = await storedPicture(node, pixels);
    return () => {
      const shown = node.image();
      if (picture) node.image(picture);
      return () => node.image(shown);
    };
  },

  takeTexture(node, earlier) {
    // Pixels are taken over just for the same file, and a placeholder is not worth taking. The
    // quality goes along with them, so that it matches what is shown.
    if (node.vdSrc !== earlier.vdSrc || earlier.vdLodQuality === 'placeholder') return;
    node.image(earlier.image());
    node.vdLodQuality = earlier.vdLodQuality;
  },

  shrinkTexture(node, pixels) {
    const shown = node.image();
    if (isPicture(shown)) node.image(displayCopy(shown, pixels));
  },

  repaint(node) {
    node.stroke(cardBorder());
  },

  pictures: ({ vdSrc }) => (vdSrc ? [vdSrc] : []),

  listed({ vdLabel, vdOw, vdOh }) {
    const name = vdLabel || '图片';
    return { title: name, detail: `原始 ${vdOw}×${vdOh}`, words: ['图片'], fileName: name };
  },
};

/**
 * Null without an open project or a file name; a failed load rejects, and the caller has to deal
 * with it.
 */
async function storedPicture(node: ImageNode, pixels: number): Promise<Picture | null> {
  const project = projectScope()?.project;
  if (!project || !node.vdSrc) return null;
  const { picture, full } = await loadReduced(pictureAddress(project.path, node.vdSrc), pixels);
  takeRealSize(node, full);
  return picture;
}

function describe(node: ImageNode): NodeRecord {
  // Konva leaves out attributes that were not set, hence the defaults. Below, an empty version
  // list and a scale of 1 are handed to filled as 0 and false, while x and y stand outside it, so
  // that a 0 is written.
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
      generationContext: node.vdGenerationContext,
      imageVersions: node.vdImageVersions.length && node.vdImageVersions,
      confirmed: node.vdConfirmed,
      room: node.vdRoom,
    }),
    x: Math.round(x),
    y: Math.round(y),
    ...filled({
      w: Math.round(width),
      h: Math.round(height),
      ow: node.vdOw,
      oh: node.vdOh,
      rotation: Math.round(rotation),
      sx: scaleX !== 1 && scaleX,
      sy: scaleY !== 1 && scaleY,
    }),
  };
}

async function withPicture(node: ImageNode): Promise<ImageNode> {
  try {
    await imageKind.showTexture?.(node, UNKNOWN_EDGE);
    // Set after the picture has arrived: when loading fails, the quality stays at placeholder.
    node.vdLodQuality = UNKNOWN_EDGE;
  } catch (failure) {
    // The node stays, and is asked for its picture again while it is in view.
    console.error('[canvas] a picture cannot be shown', failure);
  }
  return node;
}

/** Goes by the file where the record was wrong or silent. That is no change of the user's: nothing is to be saved. */
function takeRealSize(node: ImageNode, { width, height }: { width: number; height: number }): void {
  if (width === node.vdOw && height === node.vdOh) return;
  // Read before the size changes; afterwards the node would no longer match its kept description,
  // and the correction would look like an edit.
  const record = imageKind.write(node);
  node.vdOw = width;
  node.vdOh = height;
  node.width(cardWidth(width, height));
  // Pairs the old record with the new description, so that the next write compares against the
  // corrected size.
  keepStored(node, record, describe(node));
}
