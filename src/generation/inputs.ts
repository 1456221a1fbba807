import type { CanvasNode } from '../canvas/stage/node-kinds';
import type { LightConfig } from '../providers/prompts/light';

/** A picture of a room with what the user has marked on it to be changed. */
export interface MarkCamera {
  /** The picture's node. */
  sourceId: string;
  /** Something is drawn on it, or said of it. */
  isMarked: boolean;
  /** What is to be changed; empty when nothing is said. */
  instruction: string;
  /** The picture with the marks painted on it, as a data URL; empty when nothing is drawn. */
  markedPicture(): Promise<string>;
}

/**
 * What nodes of other features give to the generators that they are connected to. Each feature registers its part; runs
 * and panels do without those that are missing.
 */
interface GeneratorInputs {
  /** The light that a light node sets. */
  light(source: CanvasNode): LightConfig | undefined;
  /** The pictures that a mark tool stands for, in their order. */
  markCameras(source: CanvasNode): MarkCamera[];
  /** The words that a tool has found for a picture; empty while it has none. */
  prompt(source: CanvasNode): string;
  /** The room whose materials a material node sets. */
  materialRoom(source: CanvasNode): string;
  /** What is asked for the materials of a room; empty when it has none. */
  materialText(room: string, engineId: string, model: string): string;
  /** All pictures of a room's materials on one sheet, as a data URL; empty when it has none. */
  materialSheet(room: string): Promise<string>;
}

const registered: Partial<GeneratorInputs> = {};

export function registerGeneratorInputs(inputs: Partial<GeneratorInputs>): void {
  Object.assign(registered, inputs);
}

/** What has been registered by now. */
export function generatorInputs(): Readonly<Partial<GeneratorInputs>> {
  return registered;
}
