import type { EdgeRecord, NodeRecord } from '../../contract/canvas-state';
import type { Asset, AssetImage, CarriedPicture } from '../../contract/library';
import { asText, isRecord } from '../../contract/plain';
import { isAssetName } from '../../storage/main';

/** Farther from its workflow's corner, a node would take the whole canvas out of sight. */
const FARTHEST = 1e6;

/** What all entries have beside their ids and dates. */
type Content = Omit<Asset, 'id' | 'createdAt'>;

/** An entry as a file has it, where anything can stand. What this version does not know stays. Null for what is no entry. */
export function readContent(stored: unknown): Content | null {
  if (!isRecord(stored)) return null;
  const { kind, recipe, graph, images, pictures, ...others } = stored;
  const isSetOfPictures = Array.isArray(images) && images.some(isRecord);
  if (!isRecord(recipe) && !isRecord(graph) && !isSetOfPictures) return null;
  return {
    ...others,
    name: asText(stored.name),
    category: asText(stored.category),
    description: asText(stored.description),
    version: Math.max(1, Number(stored.version) || 1),
    preview: pictureText(stored.preview),
    ...(typeof kind === 'string' && kind && { kind }),
    ...(isRecord(recipe) && { recipe }),
    ...(isRecord(graph) && { graph: readGraph(graph) }),
    ...(Array.isArray(images) && { images: images.filter(isRecord).map(readImage) }),
    ...(Array.isArray(pictures) && { pictures: pictures.filter(isCarried) }),
  };
}

function readGraph({ nodes, edges }: Record<string, unknown>): NonNullable<Asset['graph']> {
  const isNode = (node: unknown): node is NodeRecord =>
    isRecord(node) && !!node.id && typeof node.type === 'string' && [node.x, node.y, node.w, node.h].every(isNear);
  const isEdge = (edge: unknown): edge is EdgeRecord => isRecord(edge) && !!edge.from && !!edge.to;
  return {
    version: 1,
    nodes: Array.isArray(nodes) ? nodes.filter(isNode) : [],
    edges: Array.isArray(edges) ? edges.filter(isEdge) : [],
  };
}

function isNear(measure: unknown): boolean {
  return typeof measure !== 'number' || Math.abs(measure) <= FARTHEST;
}

function readImage(stored: Record<string, unknown>): AssetImage {
  const { file, label, room, width, height, preview, upscale, missing } = stored;
  return {
    ...(typeof file === 'string' && isAssetName(file) && { file }),
    label: asText(label),
    room: asText(room),
    width: sideOf(width),
    height: sideOf(height),
    preview: pictureText(preview),
    ...(isRecord(upscale) && { upscale }),
    ...(missing === true && { missing }),
  };
}

function isCarried(stored: unknown): stored is CarriedPicture {
  return (
    isRecord(stored) && typeof stored.name === 'string' && typeof stored.file === 'string' && isAssetName(stored.file)
  );
}

function sideOf(value: unknown): number {
  return Math.max(0, Math.round(Number(value) || 0));
}

/** No address, and no drawing that could hold a script: the page shows it as its own. */
function pictureText(value: unknown): string {
  return typeof value === 'string' && /^data:image\/(png|jpe?g|webp|gif|avif);base64,/i.test(value) ? value : '';
}
