/*
 * Switches on what the user can do with nodes by calling the start function of one part of the
 * editor after another, without waiting for any of them. Once these calls have returned, it adds
 * the number of selected nodes to the runtime stats and publishes the editing members for callers
 * outside the canvas code.
 */
import { registerRuntimeStats } from '../../shell/runtime-stats';
import { selection } from '../stage/selection';
import { startArranging } from './arranging/start-arranging';
import { startBadges } from './badges/start-badges';
import { startConnecting } from './connecting/start-connecting';
import { startCopies } from './copies/start-copies';
import { startDragging } from './dragging/start-dragging';
import { startEdges } from './edges/start-edges';
import { startDeletion } from './history/start-deletion';
import { startIsland } from './island/start-island';
import { startLineage } from './lineage/start-lineage';
import { startMenus } from './menus/start-menus';
import { startPanels } from './panels/panels';
import { startSelection } from './selection/start-selection';
import { publishEditing } from './window-objects';
import { startDrafts } from './writing/drafts';
import { startNodeEditors } from './writing/node-editor';

/** Lets the user handle nodes of any kind. */
export function startEditing(): void {
  startSelection();
  startDeletion();
  startEdges();
  startConnecting();
  startDragging();
  startBadges();
  startNodeEditors();
  startDrafts();
  startCopies();
  startMenus();
  startLineage();
  startArranging();
  startIsland();
  startPanels();
  // Hands over a function, not a number, so the selection is counted anew whenever the stats are
  // asked for.
  registerRuntimeStats(() => ({ selected: selection().length }));
  publishEditing();
}
