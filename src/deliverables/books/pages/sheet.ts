import type { LayoutAspect, LayoutConfig } from '../config/layout-config';
import { type LayoutStyle, layoutStyleMeta } from '../config/styles';
import { layoutPageDimensions } from '../plan/page-plan';

/** The paper of a book's pages: how large it is, in its own units, and how it looks. */
export interface Sheet {
  width: number;
  height: number;
  aspect: LayoutAspect;
  style: LayoutStyle;
  /** From the paper's edges to what stands on it, on both sides. */
  margin: number;
  /** Where the page's own content begins and ends, between the head and the foot. */
  top: number;
  bottom: number;
  /** Text is given in parts of it: upright paper is narrow, but held as close as any other. */
  unit: number;
}

const UNITS: Readonly<Record<LayoutAspect, number>> = { '16:9': 1600, '1:1': 1600, A4: 1700 };

export function sheetOf(layout: Pick<LayoutConfig, 'aspect' | 'style' | 'theme'>): Sheet {
  const { w: width, h: height } = layoutPageDimensions(layout.aspect);
  const { aspect } = layout;
  return {
    width,
    height,
    aspect,
    style: layoutStyleMeta(layout),
    margin: 70,
    top: 190,
    bottom: height - 88,
    unit: UNITS[aspect],
  };
}
