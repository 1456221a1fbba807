import type { CanvasNode } from '../canvas/stage/canvas-node';
import type { LightConfig } from '../providers/prompts/light';

/** A picture of a room with what the user has marked on it to be changed. */
export interface MarkCamera {
  /** The picture's node. */
  sourceId: string;
  /** Something is drawn on it, or said of it. */
  isMarked: boolean;
  /** Something is drawn on it: then only that is to change. */
  isDrawn: boolean;
  /** What is to be changed; empty when nothing is said. */
  instruction: string;
  /** The picture with the marks painted on it, as a data URL; empty when nothing is drawn. */
  markedPicture(): Promise<string>;
}

/** What a picture that is asked for shows where no material is named. */
export interface MaterialUse {
  engineId: string;
  model?: string;
  /** Surfaces without a material of their own stay as they are. Without it, a style or another picture decides on them. */
  keepsOthers?: boolean;
  /** The room itself may become another one. */
  isFree?: boolean;
}

/** What goes along of a room's materials, as they were when they were asked for. */
export interface SentMaterials {
  /** Their pictures on one sheet, as a data URL; empty when there are none. */
  sheet: string;
  /** What is asked for them, with the sheet; empty when there is nothing to say. */
  text(use: MaterialUse): string;
  /** The surfaces whose pictures cannot be read. */
  missing: readonly string[];
}

export interface MaterialNames {
  /** Empty when none has a name. */
  text: string;
  /** The surfaces that have a picture only. */
  missing: readonly string[];
}

/**
 * What nodes of other features give to the generators that they are connected to. Each feature registers its part; runs
 * and panels do without those that are missing.
 */
interface GeneratorInputs {
  /** The light that a light node sets. */
  light(source: CanvasNode): LightConfig | undefined;
  /** The pictures that a mark tool stands for, in their order, and behind them those that it has marked before. */
  markCameras(source: CanvasNode): MarkCamera[];
  /** The words that a tool has found for a picture; empty while it has none. */
  prompt(source: CanvasNode): string;
  /** The room whose materials a material node sets. */
  materialRoom(source: CanvasNode): string;
  materials(room: string): Promise<SentMaterials>;
  /** The materials of a room in words alone, for a picture that is made from nothing else. */
  materialNames(room: string): MaterialNames;
}

const registered: Partial<GeneratorInputs> = {};

export function registerGeneratorInputs(inputs: Partial<GeneratorInputs>): void {
  Object.assign(registered, inputs);
}

/** What has been registered by now. */
export function generatorInputs(): Readonly<Partial<GeneratorInputs>> {
  return registered;
}
