import { storeLinesHidden } from '../../graph/edges/line-visibility';
import { say } from '../../stage/say';
import { layers } from '../../stage/stage';
import { withdraw } from '../edges/disconnect-button';
import { clearEdgeSelection } from '../edges/edge-selection';

/** Hides all lines between nodes, in every project, or shows them again. It is no change of the project's. */
export function setLinesGloballyHidden(isHidden: boolean): void {
  storeLinesHidden(isHidden);
  if (isHidden) {
    clearEdgeSelection();
    withdraw();
  }
  for (const layer of [layers().main, layers().flow]) layer.batchDraw();
  say(isHidden ? '已隐藏所有连线' : '已显示所有连线');
}
