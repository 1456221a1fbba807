import { beforeEach } from 'vitest';
import { newGraphStore } from '../canvas/graph/open-graph';
import { wrap } from '../canvas/stage/stage';
import { cardPictures, pictureTransform } from '../canvas/stage/textures/card-pictures';
import { type Point, shownView } from '../canvas/stage/view/view';
import { openFreshProject, openTestNodes } from '../canvas/test-nodes';
import { startGeneration } from '../generation/start-generation';
import { openTestEngine } from '../orders/test-engine';
import { startTools } from './start-tools';
import type { ToolNode } from './tool-node';

/** For tests: a canvas with all tools, and an engine that makes pictures. Each test begins with an empty project. */
export function openTestTools() {
  const answers = openTestNodes();
  const engine = openTestEngine(answers);
  startGeneration();
  startTools();
  beforeEach(() => {
    openFreshProject();
    newGraphStore();
  });
  return { answers, engine };
}

/** For tests: where a spot of the picture on a card is on the page. The spot is a part of the width and height that the user sees. */
export function pointOnPicture(card: ToolNode, x: number, y: number): Point {
  const [picture] = cardPictures(card);
  const transform = picture && pictureTransform(picture);
  if (!transform) throw new Error('the picture is not there yet');
  const corners = [0, 1].flatMap((across) => [0, 1].map((down) => transform.point({ x: across, y: down })));
  const [left, right] = ends(corners.map((corner) => corner.x));
  const [top, bottom] = ends(corners.map((corner) => corner.y));
  const at = card.getTransform().point({ x: left + x * (right - left), y: top + y * (bottom - top) });
  const [page, view] = [wrap().getBoundingClientRect(), shownView()];
  return { x: page.left + view.x + at.x * view.scale, y: page.top + view.y + at.y * view.scale };
}

function ends(numbers: number[]): [least: number, most: number] {
  return [Math.min(...numbers), Math.max(...numbers)];
}
