import type { EngineId } from './engine-ids';
import type { VendorId } from './vendors';

export const SIZE_TIERS = ['auto', '1K', '1.5K', '2K', '4K'] as const;
export const ASPECT_RATIOS = [
  'auto',
  '1:1',
  '2:3',
  '3:4',
  '4:3',
  '3:2',
  '4:5',
  '5:4',
  '16:9',
  '9:16',
  '2:1',
  '21:9',
] as const;

/** How large a picture is made; `auto` follows the source picture. */
export type SizeTier = (typeof SIZE_TIERS)[number];
export type AspectRatio = (typeof ASPECT_RATIOS)[number];

export interface ModelCapabilities {
  sizes: readonly SizeTier[];
  aspects: readonly AspectRatio[];
}

/** `generate` makes and edits pictures, `vision` reads them and answers in text, `chat` knows text only. */
export type ModelType = 'generate' | 'vision' | 'chat';

/** One model of one engine. */
export interface ModelEntry extends ModelCapabilities {
  /** `any` for a model that every engine may have. */
  engine: EngineId | 'any';
  /** What the service calls it. */
  id: string;
  /** What the user calls it. */
  alias: string;
  /** Further names that stand for it. */
  aliases?: readonly string[];
  /** Who makes it. */
  vendor: VendorId;
  type: ModelType;
  /** The model that its engine begins with. */
  default?: true;
  /** Further ids of the same model, such as dated releases, in lower case. */
  idPattern?: RegExp;
  /** How long one picture has taken when measured, without and with a reference. */
  latencySec?: number;
  refLatencySec?: number;
  /** Sizes at which a picture with a reference does not come in time. */
  slowRefSizes?: readonly SizeTier[];
  /** What a user should know before choosing it. */
  note?: string;
}
