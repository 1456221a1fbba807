/**
 * Something that is to be done for an order, in plain data with all that it takes: it lies on the disk with the order, and is
 * carried out after a crash, too. `step` names who does it.
 */
export interface Step {
  step: string;
}

/** Those who carry out steps of one sort. */
interface Ways<Way> {
  register(step: string, way: Way): void;
  /** Fails when nobody does it here: a later version may have given the order. */
  of(wanted: Step): Way;
}

export function waysFor<Way>(): Ways<Way> {
  const ways = new Map<string, Way>();
  return {
    register: (step, way) => void ways.set(step, way),
    of({ step }) {
      const way = ways.get(step);
      if (!way) throw new Error('当前版本的应用不能完成这张图片，请更新应用后重试');
      return way;
    },
  };
}
