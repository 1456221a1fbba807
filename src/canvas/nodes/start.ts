/*
 * Registers the image kind of node and then starts, one after the other, the parts that work on
 * nodes. The two registrations near the end pass functions, not values, so the engines in use and
 * the size of the selection are read when somebody asks for them.
 */
import { registerEngineUsage } from '../../providers/settings/engine-choice';
import { registerRuntimeStats } from '../../shell/runtime-stats';
import { registerNodeKind } from '../engine/node-kinds';
import { selection } from '../engine/selection';
import { startArranging } from './arranging/start';
import { startBackgroundRemoval } from './background/remove-background';
import { startBadges } from './badges/start';
import { startCardControls } from './cards/controls';
import { startConnecting } from './connecting/start';
import { startCopies } from './copies/start';
import { startDragging } from './dragging/start';
import { startEdges } from './edges/start';
import { startNodeEditors } from './editing/node-editor';
import { startRenaming } from './editing/rename';
import { startGroups } from './groups/start';
import { startDeletion } from './history/start';
import { imageKind } from './image/image-kind';
import { startImport } from './import/import';
import { startIsland } from './island/start';
import { startMenus } from './menus/start';
import { modelUsage } from './model-usage';
import { startNotes } from './note/start';
import { startPanels } from './panels/panels';
import { startSelection } from './selection/start';

/** Makes the canvas know its kinds of nodes, and lets the user put pictures there and handle them. */
export function startNodes(): void {
  // Stands before whatever looks up a node's kind: the selection's outlines, for one, pass over a
  // node whose kind is not known.
  registerNodeKind(imageKind);
  startSelection();
  startDeletion();
  startEdges();
  startConnecting();
  startDragging();
  startBadges();
  startCardControls();
  startNodeEditors();
  startRenaming();
  startNotes();
  startImport();
  startCopies();
  startMenus();
  startArranging();
  startGroups();
  startIsland();
  startBackgroundRemoval();
  // One id for each usage: two entries with the same engine give its id twice.
  registerEngineUsage(() => modelUsage().map(({ engineId }) => engineId));
  startPanels();
  // With three nodes selected this answers `{ selected: 3 }`.
  registerRuntimeStats(() => ({ selected: selection().length }));
}
