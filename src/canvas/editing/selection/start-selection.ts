import { followTheme } from '../../../shell/theme';
import { picturesOf } from '../../stage/node-kinds';
import { nodeById } from '../../stage/node-list';
import { followAnchor } from '../../stage/node-references';
import { projectScope } from '../../stage/project-scope';
import { followSelection, selection } from '../../stage/selection';
import { setCurrentRoom } from '../../stage/state-sections';
import { startGlow } from './glow';
import { startSelectionKeys } from './keys';
import { startMarquee } from './marquee';
import { updateSelStyles } from './outlines';
import { startPicking } from './picking';
import { nodeIsAlive } from './selection';
import { startStatusLine } from './status-line';

/** Lets the user select, and shows what is selected. */
export function startSelection(): void {
  startPicking();
  startSelectionKeys();
  startMarquee();
  startGlow();
  startStatusLine();
  followTheme(() => updateSelStyles());
  followSelection(goToItsRoom);
  followAnchor(restyle);
}

/** Whoever selects one node works in its room: what is made next belongs there. With a picture that has none, it is none. */
function goToItsRoom(): void {
  const [node, another] = selection();
  if (!node || another || !projectScope()) return;
  if (node.vdRoom || picturesOf(node)?.isMedia) setCurrentRoom(node.vdRoom ?? '');
}

function restyle(ids: ReadonlySet<string>): void {
  const nodes = [...ids].flatMap((id) => nodeById(id) ?? []);
  updateSelStyles(new Set(nodes.filter(nodeIsAlive)));
}
