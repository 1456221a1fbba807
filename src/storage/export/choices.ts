/** What part of the canvas an export shows: what is in view, the selected pictures, or all pictures. */
export type ExportRange = 'view' | 'sel' | 'all';

export interface ExportChoices {
  range: ExportRange;
  /** How many pixels for each pixel that the canvas has on the screen. */
  size: 1 | 2;
  /** `pdf` exports a book of the canvas; the other choices do not matter then. */
  format: 'png' | 'jpg' | 'pdf';
  watermark: 'off' | 'on';
}

export const USUAL_EXPORT: ExportChoices = { range: 'view', size: 2, format: 'png', watermark: 'off' };
