import { number, text } from '../../canvas/cards/record-fields';
import { graphStore } from '../../canvas/graph/open-graph';
import { clonePlain, isRecord } from '../../contract/plain';
import { type StoredOp, storedOps } from '../drawing/shapes';
import type { ToolNode } from '../tool-node';
import { type MarkPrompt, markPromptInstruction, NO_PROMPT, normalizeMarkPrompt } from './requests';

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
  /** Also of pictures that are not connected any more: whoever connects them again finds their marks. */
  vdMarkCameras: readonly MarkedCamera[];
  vdMarkSharedPrompt: MarkPrompt;
}

export type MarkNode = ToolNode<Marks>;

export const MOST_CAMERAS = 4;

export function isMarkNode(node: object | null | undefined): node is MarkNode {
  return !!node && 'vdMarkCameras' in node;
}

/** What a record's lists hold, where anything can stand. */
export function storedMarks(record: Record<string, unknown>): Marks {
  const { markCameras, source, inlineOps, sharedPrompt } = record;
  const stored = Array.isArray(markCameras) ? markCameras.map(normalizeMarkCamera) : [];
  const only = source ? [normalizeMarkCamera({ sourceId: source, ops: inlineOps }, 0)] : [];
  return {
    vdMarkCameras: stored.length ? stored : only,
    vdMarkSharedPrompt: normalizeMarkPrompt(sharedPrompt),
  };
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

/** The pictures that are connected to a mark tool, in their order, with what is marked on them. */
export function camerasOf(mark: MarkNode): MarkedCamera[] {
  const { edges, incoming } = graphStore();
  const connected = [...(incoming.get(mark.vdId) ?? [])].flatMap((id) => {
    const edge = edges.get(id);
    return edge?.port === 'image' ? edge.from : [];
  });
  return connected.slice(0, MOST_CAMERAS).map((sourceId, place) => cameraOf(mark, sourceId, place));
}

/** What is marked on a picture; nothing yet for a new one. */
export function cameraOf({ vdMarkCameras }: Marks, sourceId: string, order = 0): MarkedCamera {
  const known = vdMarkCameras.find((camera) => camera.sourceId === sourceId);
  return known ?? { sourceId, ops: [], own: NO_PROMPT, scope: 'shared', result: '', order };
}

/** All cameras with one of them changed. */
export function withCamera(marks: Marks, changed: MarkedCamera): MarkedCamera[] {
  const isKnown = marks.vdMarkCameras.some(({ sourceId }) => sourceId === changed.sourceId);
  if (!isKnown) return [...marks.vdMarkCameras, changed];
  return marks.vdMarkCameras.map((camera) => (camera.sourceId === changed.sourceId ? changed : camera));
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
