import { newGraphStore } from '../canvas/graph/open-graph';
import { afterMutation } from '../canvas/stage/after-mutation';
import { resetSections } from '../canvas/stage/state-sections';
import { type Answers, openFreshProject, openTestNodes } from '../canvas/test-nodes';
import { startGeneration } from '../generation/start-generation';
import { createMaterialNode } from './panel/create-material';
import type { MaterialNode } from './panel/material-node';
import { startMaterials } from './start-materials';

/** For tests: a canvas whose rooms have materials. */
export function openTestMaterials(): Answers {
  const answers = openTestNodes();
  startGeneration();
  startMaterials();
  return answers;
}

/** For tests: an empty project. */
export function openRooms(): void {
  openFreshProject();
  newGraphStore();
  resetSections();
}

/** For tests: the materials of a room on the canvas. */
export function putMaterials(room = '客厅', x = 100): MaterialNode {
  const node = createMaterialNode(room, { x, y: 40 });
  if (!node) throw new Error('no project');
  afterMutation();
  return node;
}
