import { isRecord } from '../../contract/plain';
import type { GeneratorParams } from '../recipes/generator-params';

/** By which a generator remembers the result that it refines. Written once, when the generator is made. */
export interface ContinuationContext {
  version: 1;
  baseResultId: string;
  sourceGeneratorId: string;
  /** Empty when the result has none. */
  sourceGenerationRunId: string;
  /** Which of the cameras the result shows, counted from 0 and from 1. */
  cameraIndex: number;
  cameraNumber: number;
  /** A result of a first run is refined in the second round. */
  refinementRound: number;
  /** Other results of the same run that go along: 3 at most. */
  consistencyReferenceIds: string[];
  /** What the refining generator began with. */
  paramsSnapshot: GeneratorParams;
}

/** Whether a stored value is one. */
export function isContinuation(value: unknown): value is ContinuationContext {
  return isRecord(value) && typeof value.baseResultId === 'string';
}
