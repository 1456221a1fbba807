import { discardNodes } from '../../canvas/editing/history/detached';
import { dropMembers, groupsOnCanvas, isOnCanvas } from '../../canvas/kinds/groups/group-node';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { deliver } from '../../canvas/stage/into-project';
import { recallNode } from '../../canvas/stage/merged-nodes';
import { canvasNodes } from '../../canvas/stage/node-list';
import type { ProjectScope } from '../../canvas/stage/project-scope';
import { redrawAround } from '../../canvas/stage/scene/redrawing-nodes';
import { raise } from '../../canvas/stage/stacking';
import type { Box } from '../../canvas/stage/view/boxes';
import { freePlaceAt } from '../../canvas/stage/view/free-place';
import type { NodeRecord } from '../../contract/canvas-state';
import { randomBase36 } from '../../contract/ids';
import { failureText } from '../../contract/plain';
import { logBoot } from '../../shell/boot-log';
import { Undelivered } from '../undelivered';
import { buildErrorNode, errorKind } from './error-kind';
import { type ErrorNode, isErrorNode } from './error-node';
import { explain } from './explanation';

const GAP = 40;

/** A picture that has not come. */
interface Missing {
  /** Where it was to be, asked for at the last moment. */
  box(): Box;
  failure: unknown;
  /** What it was to be made from, and how. */
  sourceId?: string;
  recipe?: unknown;
  /** Which one of its batch, counted from 0. */
  index?: number;
  total?: number;
  shot?: Shot;
}

/**
 * One of the pictures that a source works from, by its id, and the place of a result among those of it; and the run that the
 * result is one of.
 */
export interface Shot {
  camera?: string;
  variant?: number;
  runId: string;
}

/** Leaves word of a picture that has not come, where it was to be: in its project, on the canvas or not. Answers its id. */
export async function placeErrorCard(
  scope: ProjectScope,
  { box, failure, sourceId, recipe, index = 0, total = 1, shot }: Missing,
): Promise<string> {
  const raw = failureText(failure);
  logBoot(`[gen] 失败原始信息：${raw.slice(0, 500)}`);
  const id = newCardId();
  const describe = (): NodeRecord => {
    const { x, y, width, height } = box();
    return {
      id,
      type: 'error',
      x: Math.round(x),
      y: Math.round(y),
      w: Math.round(width),
      h: Math.round(height),
      message: explain(failure),
      rawError: raw,
      ...(sourceId && { source: sourceId }),
      ...(recipe ? { recipe } : {}),
      batchIndex: index,
      batchTotal: total,
      ...shot,
      ...(failure instanceof Undelivered && { order: failure.order }),
    };
  };
  await putErrorCard(scope, describe);
  return id;
}

export function newCardId(): string {
  return `err${Date.now()}${randomBase36(3)}`;
}

/** Puts a card into its project, on the canvas or not, unless it is there. */
export async function putErrorCard(scope: ProjectScope, describe: () => NodeRecord): Promise<void> {
  const place = () => {
    const record = describe();
    if (isOnCanvas(record.id)) return;
    raise([buildErrorNode(record)]);
    afterMutation();
  };
  await deliver(scope, place, () => ({ nodes: [describe()], edges: [] }));
}

/** Where a card can stand for pictures that have not come when others have, which lie from there on. */
export function placeBeside(scope: ProjectScope, box: Box): Box {
  return { ...box, ...(scope.isOpen() ? freePlaceAt(box) : { y: box.y + box.height + GAP }) };
}

/** Something else has come in the card's place, and the card still stands for more. */
export function moveAside(card: ErrorNode): void {
  redrawAround([card], () => card.position(freePlaceAt({ ...card.position(), ...card.size() })));
  afterMutation();
}

/** All that there are. One that is merged into another card answers what others ask of it, and is not to be changed. */
export function errorCards(): ErrorNode[] {
  const merged = groupsOnCanvas().flatMap(({ vdCollapsedTemplate: { nodes } }) =>
    nodes.flatMap((record) => (record.type === errorKind.type ? recallNode(record) : [])),
  );
  return [...canvasNodes(), ...merged].filter(isErrorNode);
}

/** Wherever they are. No undo step brings them back. */
export function removeErrorCards(isLeaving: (card: ErrorNode) => boolean): void {
  const leaving = new Set(errorCards().flatMap((card) => (isLeaving(card) ? card.vdId : [])));
  if (!leaving.size) return;
  discardNodes(new Set([...leaving, ...dropMembers(leaving)]));
  afterMutation();
}
