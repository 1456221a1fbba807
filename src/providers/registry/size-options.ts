import { getSizes } from './capabilities';
import { modelAvailability } from './catalogue';
import type { ModelEntry, SizeTier } from './model-entry';
import { MODEL_REGISTRY } from './model-registry';

/** A model to take for a size that another one does not make. */
interface SizeSuggestion {
  id: string;
  alias: string;
  /** None when it was not measured. */
  latencySec?: number;
  withRef: boolean;
}

/** An entry of a list of sizes. */
export interface SizeOption {
  value: SizeTier;
  label: string;
  /** Choosing this entry also chooses this model. */
  switchModel?: string;
  switchAlias?: string;
  latencySec?: number;
}

interface RequestKind {
  /** Whether a reference picture goes with the request. */
  withRef?: boolean;
}

/** The relay's model that makes a size soonest, of those that it has. */
export function bestModelForSize(size: string, { withRef = false }: RequestKind = {}): SizeSuggestion | null {
  const tier = size.toUpperCase();
  const has = (sizes: readonly SizeTier[] = []) => sizes.some((offered) => offered === tier);
  const latencyOf = ({ latencySec, refLatencySec }: ModelEntry) => (withRef && refLatencySec) || latencySec;
  const [best] = MODEL_REGISTRY.filter(
    ({ engine, id, type, sizes, slowRefSizes }) =>
      engine === 'dazevi' &&
      type === 'generate' &&
      has(sizes) &&
      !(withRef && has(slowRefSizes)) &&
      modelAvailability(engine, id).status !== 'missing',
  ).sort((one, other) => (latencyOf(one) ?? Number.MAX_VALUE) - (latencyOf(other) ?? Number.MAX_VALUE));
  return best ? { id: best.id, alias: best.alias, latencySec: latencyOf(best), withRef } : null;
}

/** What a list of sizes offers for a model; on the relay also 4K of another model. */
export function sizeOptions(
  engine: string,
  model?: string,
  { autoLabel = '跟随原图', ...kind }: RequestKind & { autoLabel?: string } = {},
): SizeOption[] {
  const sizes = getSizes(engine, model);
  const options: SizeOption[] = sizes.map((value) => ({ value, label: value === 'auto' ? autoLabel : value }));
  const other = engine === 'dazevi' && !sizes.includes('4K') ? bestModelForSize('4K', kind) : null;
  if (!other) return options;
  const { id, alias, latencySec } = other;
  return [...options, { value: '4K', label: '4K · 换模型', switchModel: id, switchAlias: alias, latencySec }];
}
