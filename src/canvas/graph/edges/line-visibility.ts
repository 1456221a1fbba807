import { remember, remembered } from '../../../shell/remember';
import { say } from '../../stage/say';

const STORED = 'vd_lineshow';

/** Whether the user has hidden all lines between nodes, in every project. */
export function linesGloballyHidden(): boolean {
  return remembered(STORED) === '0';
}

export function storeLinesHidden(isHidden: boolean): void {
  remember(STORED, isHidden ? '0' : '1');
}

/** Whoever works on lines while none is shown would see nothing come of it. */
export function tellIfLinesHidden(): void {
  if (linesGloballyHidden()) say('所有连线已隐藏，可在画布右键菜单中显示');
}
