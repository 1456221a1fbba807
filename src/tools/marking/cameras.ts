import { number, text } from '../../canvas/cards/record-fields';
import { picturesAt, sourcesAt } from '../../canvas/graph/connected';
import { picturesGiven } from '../../canvas/graph/given-pictures';
import { presentNode } from '../../canvas/stage/merged-nodes';
import { clonePlain, isRecord } from '../../contract/plain';
import { type StoredOp, storedOps } from '../drawing/shapes';
import type { ToolFields, ToolNode } from '../tool-node';
import { type MarkPrompt, markPromptInstruction, normalizeMarkPrompt } from './requests';

const SCOPES = ['shared', 'shared_plus_local', 'independent'] as const;

/** How a picture's own request goes with the one that all share. */
type PromptScope = (typeof SCOPES)[number];

/** One picture of a mark tool: what is drawn on it, and what is to be changed there. */
export interface MarkedCamera {
  sourceId: string;
  ops: readonly StoredOp[];
  own: MarkPrompt;
  scope: PromptScope;
  /** The stored file of the picture with its marks, as it was saved last. */
  result: string;
  /** Kept as it is stored. */
  order: number;
}

/** What the card of a mark tool knows besides. */
export interface Marks {
  /** The connected pictures, in the order in which they have been. */
  vdMarkCameras: readonly MarkedCamera[];
  /** What was marked on pictures that are not connected any more: whoever connects them again finds it. */
  vdMarksKept: readonly MarkedCamera[];
  vdMarkSharedPrompt: MarkPrompt;
}

export type MarkNode = ToolNode<Marks>;

export const MOST_CAMERAS = 4;

export function isMarkNode(node: object | null | undefined): node is MarkNode {
  return !!node && 'vdMarkCameras' in node;
}

/** What a record's lists hold, where anything can stand. */
export function storedMarks(record: Record<string, unknown>): Marks {
  const { markCameras, keptMarks, source, inlineOps, sharedPrompt } = record;
  const stored = storedCameras(markCameras).slice(0, MOST_CAMERAS);
  const only = source ? [normalizeMarkCamera({ sourceId: source, ops: inlineOps }, 0)] : [];
  return {
    vdMarkCameras: stored.length ? stored : only,
    vdMarksKept: storedCameras(keptMarks),
    vdMarkSharedPrompt: normalizeMarkPrompt(sharedPrompt),
  };
}

/** One without a picture says that none was connected. */
function storedCameras(value: unknown): MarkedCamera[] {
  return Array.isArray(value) ? value.map(normalizeMarkCamera).filter(({ sourceId }) => sourceId) : [];
}

export function normalizeMarkCamera(value: unknown, index: number): MarkedCamera {
  const camera = isRecord(value) ? value : {};
  const own = normalizeMarkPrompt(camera);
  const usual = own.mode === 'none' ? 'shared' : 'shared_plus_local';
  return {
    sourceId: text(camera.sourceId) || text(camera.source) || '',
    ops: storedOps(clonePlain(camera.ops)),
    own,
    scope: SCOPES.find((scope) => scope === camera.promptScope) ?? usual,
    result: text(camera.result) ?? '',
    order: number(camera.order) ?? index,
  };
}

/** How a camera is stored. */
export function cameraRecord({ own, scope, ...camera }: MarkedCamera): Record<string, unknown> {
  const { sourceId, ops, result, order } = camera;
  const { mode: promptMode, presetId: promptPreset, prompt } = own;
  return { sourceId, ops, promptMode, promptPreset, prompt, promptScope: scope, result, order };
}

/** The picture that the card shows, with what is marked on it. */
export function shownCamera({
  vdMarkCameras,
  vdSourceId,
}: Marks & Pick<ToolFields, 'vdSourceId'>): MarkedCamera | undefined {
  return vdMarkCameras.find(({ sourceId }) => sourceId === vdSourceId);
}

function isCamera({ vdMarkCameras }: Marks, id: string): boolean {
  return idsOf(vdMarkCameras).includes(id);
}

/**
 * With each of its pictures changed. The one that the user had before him, `on`, can have left the card meanwhile: what he has
 * done there is kept.
 */
export function withCameras(
  mark: MarkNode,
  change: (camera: MarkedCamera) => MarkedCamera,
  on = mark.vdSourceId,
): Partial<MarkNode> {
  const { vdMarkCameras, vdMarksKept, vdSourceId } = mark;
  const isKnown = !on || idsOf([...vdMarkCameras, ...vdMarksKept]).includes(on);
  const kept = isKnown ? vdMarksKept : [...vdMarksKept, normalizeMarkCamera({ sourceId: on }, 0)];
  return {
    vdMarkCameras: vdMarkCameras.map(change),
    vdMarksKept: kept.map(change),
    // An undo shows the picture on which something changes.
    vdSourceId: isCamera(mark, on) ? on : vdSourceId,
  };
}

/** What the user is told when the card has others by now than the picture that he had before him; empty while it has that. */
export function leftOn(mark: Marks, id: string): string {
  return isCamera(mark, id) ? '' : '标记卡已换成新的图片，这次的标记留在原图上：把原图连到标记卡即可继续';
}

/**
 * The cameras of a mark tool are the pictures that are connected to it now, in the order in which they have come. What is marked
 * on others is kept: whoever connects them again finds it. Answers what has changed, if anything has.
 */
export function camerasNow(mark: MarkNode): Partial<MarkNode> | undefined {
  const { vdMarkCameras: present, vdMarksKept: kept, vdSourceId } = mark;
  const given = picturesAt(mark, 'image').map(({ vdId }) => vdId);
  // Cards of earlier versions can have pictures without an edge.
  const isThere = (id: string) => (sourcesAt(mark, 'image').length ? given.includes(id) : !!presentNode(id));
  const own = present.map((camera) => ({ ...camera, sourceId: pictureBehind(camera.sourceId) }));
  const staying = own.filter(({ sourceId }, place) => isThere(sourceId) && idsOf(own).indexOf(sourceId) === place);
  const coming = given.filter((id) => !idsOf(staying).includes(id));
  const all = [...own, ...kept];
  const known = (id: string, place: number) =>
    all.find(({ sourceId }) => sourceId === id) ?? normalizeMarkCamera({ sourceId: id }, place);
  const cameras = [...idsOf(staying), ...coming].slice(0, MOST_CAMERAS).map(known);
  const left = all.filter((camera) => !cameras.includes(camera) && isMarked(camera));
  const shown = pictureBehind(vdSourceId);
  const source = idsOf(cameras).includes(shown) ? shown : (idsOf(cameras)[0] ?? '');
  const isSame =
    JSON.stringify([idsOf(cameras), idsOf(left), source]) === JSON.stringify([idsOf(present), idsOf(kept), vdSourceId]);
  return isSame ? undefined : { vdMarkCameras: cameras, vdMarksKept: left, vdSourceId: source };
}

function idsOf(cameras: readonly MarkedCamera[]): string[] {
  return cameras.map(({ sourceId }) => sourceId);
}

/** Without any picture; what was marked is kept. */
export function withoutCameras({ vdMarkCameras, vdMarksKept }: Marks): Partial<MarkNode> {
  return { vdMarkCameras: [], vdMarksKept: [...vdMarksKept, ...vdMarkCameras.filter(isMarked)], vdSourceId: '' };
}

/** Earlier versions had marks on a merged card, or on a generator: they belong to the picture that it showed. */
function pictureBehind(id: string): string {
  const node = presentNode(id);
  return (node && picturesGiven(node)[0]?.vdId) || id;
}

export function isMarked({ ops, own }: MarkedCamera): boolean {
  return ops.length > 0 || own.mode !== 'none';
}

/**
 * What is to be changed on a picture: by the request that all share, and by its own. Presets speak of what is marked, so they
 * count only where something is; of two presets, the picture's own does.
 */
export function markCameraInstruction({ ops, own, scope }: MarkedCamera, shared: MarkPrompt): string {
  const speaks = ({ mode }: MarkPrompt) => mode === 'custom' || (mode === 'preset' && ops.length > 0);
  const isReplaced = scope === 'independent' || (own.mode === 'preset' && shared.mode === 'preset');
  const asked = [...(isReplaced ? [] : [shared]), own].filter(speaks);
  return asked.map(markPromptInstruction).filter(Boolean).join('\n');
}
