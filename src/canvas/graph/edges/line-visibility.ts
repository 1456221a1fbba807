const STORED = 'vd_lineshow';

/** Whether the user has hidden all lines between nodes, in every project. */
export function linesGloballyHidden(): boolean {
  return localStorage.getItem(STORED) === '0';
}

export function storeLinesHidden(isHidden: boolean): void {
  localStorage.setItem(STORED, isHidden ? '0' : '1');
}
