import { SHORT_EDGES } from '../../../contract/image-services';
import { clonePlain, isRecord, recordsIn } from '../../../contract/plain';
import settings from '../../../contract/service-settings.json';
import { amount, text } from '../../cards/record-fields';
import type { Size } from '../../stage/media/pictures';

/** Where an enlarged picture comes from. Fields that this version does not know are kept. */
export interface UpscaleMetadata {
  version: number;
  provider: string;
  channel: string;
  appId: string;
  /** `1k`, `2k`, `4k`, or empty. */
  resolution: string;
  targetShortEdge: number;
  requestedScale: string;
  inputWidth: number;
  inputHeight: number;
  outputWidth: number;
  outputHeight: number;
  actualScale: number;
  sharpened: boolean;
  variant: string;
  sourceNodeId: string;
  sourceLabel: string;
  sourceUpscaleId: string;
  createdAt: string;
  /** The earlier enlargements of the same picture, the last 8. */
  chain: Record<string, unknown>[];
  /** Inferred from the label and the tool alone. */
  legacy: boolean;
  [field: string]: unknown;
}

/** The ways by which pictures are enlarged; one that is not known has the name of the second. */
const CHANNELS = new Map([
  ['local', 'Local legacy'],
  ['runninghub', 'RunningHub'],
  ['topaz302', 'Topaz via 302.AI'],
]);

type Side = 'inputWidth' | 'inputHeight' | 'outputWidth' | 'outputHeight';

/**
 * Brings what an image's record says of its enlargement into one shape; null for a picture that is none. `size` is that of the
 * picture, where the record does not tell.
 */
export function normalizeUpscaleMetadata(
  record: Record<string, unknown>,
  size: Partial<Size> = {},
): UpscaleMetadata | null {
  const { toolKind } = record;
  if (!isRecord(record.upscale) && toolKind !== 'upscale' && toolKind !== 'upscale-local') return null;
  const stored: Record<string, unknown> = isRecord(record.upscale) ? clonePlain(record.upscale) : {};
  const label = String(record.label || '');

  const resolution = resolutionOf(stored.resolution, label);
  const provider = String(stored.provider || (toolKind === 'upscale-local' ? 'local' : 'runninghub'));
  const sharpened = !!stored.sharpened || label.includes('锐化版');
  const known = {
    version: amount(stored.version) ?? 1,
    provider,
    channel: text(stored.channel) ?? CHANNELS.get(provider) ?? 'RunningHub',
    appId: text(stored.appId) ?? (provider === 'runninghub' ? settings.runninghub.upscaleApp : ''),
    resolution,
    targetShortEdge: amount(stored.targetShortEdge) ?? SHORT_EDGES.get(resolution) ?? 0,
    requestedScale: text(stored.requestedScale) ?? resolution.replace('k', '×'),
    inputWidth: pixels(stored.inputWidth),
    inputHeight: pixels(stored.inputHeight),
    outputWidth: pixels(stored.outputWidth) || pixels(size.width),
    outputHeight: pixels(stored.outputHeight) || pixels(size.height),
    actualScale: amount(stored.actualScale) ?? 0,
    sharpened,
    variant: text(stored.variant) ?? (sharpened ? 'sharpened' : 'standard'),
    sourceNodeId: text(stored.sourceNodeId) ?? text(stored.source) ?? '',
    sourceLabel: text(stored.sourceLabel) ?? '',
    sourceUpscaleId: text(stored.sourceUpscaleId) ?? '',
    createdAt: text(stored.createdAt) ?? '',
    chain: recordsIn(stored.chain).slice(-8),
    legacy: typeof stored.legacy === 'boolean' ? stored.legacy : !isRecord(record.upscale),
  };
  return { ...known, ...stored, ...known, actualScale: known.actualScale || scaleOf(known) };
}

/** By how much both sides have grown; 0 where a size is not known. */
function scaleOf({ inputWidth, inputHeight, outputWidth, outputHeight }: Record<Side, number>): number {
  return inputWidth && inputHeight ? (outputWidth / inputWidth + outputHeight / inputHeight) / 2 : 0;
}

function resolutionOf(stored: unknown, label: string): string {
  const name = String(stored ?? '').toLowerCase();
  if (SHORT_EDGES.has(name)) return name;
  const scale = /([124])\s*×/.exec(label)?.[1];
  return scale ? `${scale}k` : '';
}

function pixels(value: unknown): number {
  return Math.round(amount(value) ?? 0);
}
