/*
 * Lists the camera positions for concept views and turns whatever value is given into one of them.
 */
import type { ViewChoice } from './plan-presets';

/** Where the camera of a concept view stands. */
export const CONCEPT_VIEWS = [
  { id: 'cutaway', name: '剖透视', badge: '推荐', description: '切开外墙 · 一眼看懂室内' },
  { id: 'interior', name: '室内人视', badge: '', description: '站在房间里 · 最像效果图' },
  { id: 'aerial', name: '低角度鸟瞰', badge: '', description: '略带俯角 · 兼顾整体布局' },
  { id: 'auto', name: '自由发挥', badge: '', description: '交给模型挑最合适的机位' },
] as const satisfies readonly ViewChoice[];

export type ConceptView = (typeof CONCEPT_VIEWS)[number]['id'];

/**
 * An id that is not in the list, or no id, gives the first view, `cutaway`, so the order of the
 * list matters.
 */
export function conceptViewFor(view: unknown): ViewChoice & { id: ConceptView } {
  return CONCEPT_VIEWS.find(({ id }) => id === view) ?? CONCEPT_VIEWS[0];
}

export function normalizeConceptView(view: unknown): ConceptView {
  return conceptViewFor(view).id;
}
