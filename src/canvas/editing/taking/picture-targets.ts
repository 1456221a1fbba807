import { failureText } from '../../../contract/plain';
import type { CanvasNode } from '../../stage/canvas-node';
import type { GivenPictures } from '../../stage/node-creation';
import { nodeKind } from '../../stage/node-kinds';
import { nodeById } from '../../stage/node-list';
import { say } from '../../stage/say';
import { nodeAtClientPoint } from '../../stage/scene/hit-testing';
import { mount } from '../../stage/stage';
import type { Point } from '../../stage/view/view';
import { glowAsOffered } from '../selection/glow';
import { isComparableNode } from '../selection/selection';

/** A node that takes pictures, or a zone of its panel. */
export interface PictureTarget {
  node: CanvasNode;
  /** Empty for the node itself. */
  zone: string;
  /** What shows it on the page; a card has none. */
  element?: Element;
}

let marked: PictureTarget | undefined;

/** What takes pictures at a point of the page, or in this part of it. */
export function pictureTargetAt(
  { x, y }: Point,
  over: Element | null = document.elementFromPoint(x, y),
): PictureTarget | undefined {
  const panel = over?.closest<HTMLElement>('[data-node-id]');
  const zone = panel && over?.closest<HTMLElement>('[data-picture-zone]');
  const card = !panel && mount().contains(over) ? nodeAtClientPoint(x, y)?.sceneNode : undefined;
  const node = nodeById(panel?.dataset.nodeId) ?? card;
  if (!node || !nodeKind(node.vdType)?.takePictures) return undefined;
  const element = zone ?? panel;
  return { node, zone: zone?.dataset.pictureZone ?? '', ...(element && { element }) };
}

/**
 * What takes nodes of the canvas that are dragged to this point. Beside its zones a panel lets them lie where they are let
 * go, and so does a card when other nodes than pictures come along.
 */
export function targetOfDragged(dragged: readonly CanvasNode[], at: Point): PictureTarget | undefined {
  const pictures = dragged.filter(isComparableNode);
  const target = pictures.length > 0 ? pictureTargetAt(at) : undefined;
  if (!target || dragged.includes(target.node)) return undefined;
  const isMeant = target.zone || (!target.element && pictures.length === dragged.length);
  return isMeant && hasRoom(target, pictures) ? target : undefined;
}

/** Gives dragged nodes to what takes them at this point; false where nothing does. */
export function giveDragged(dragged: readonly CanvasNode[], at: Point): boolean {
  const target = targetOfDragged(dragged, at);
  if (target) void givePictures(target, { nodes: dragged.filter(isComparableNode), incoming: [] }, '拖放设置失败：');
  return !!target;
}

/** Lets what would take the pictures shine, and nothing else. */
export function markPictureTarget(next?: PictureTarget): void {
  if (next?.node === marked?.node && next?.element === marked?.element) return;
  marked?.element?.classList.remove('graph-drop-ready');
  next?.element?.classList.add('graph-drop-ready');
  marked = next;
  const isCard = !!next && !next.element;
  mount().classList.toggle('over-taking-card', isCard);
  glowAsOffered(isCard ? [next.node] : []);
}

/** Hands pictures over to what takes them. Answers whether it does; the user is told why not. */
export async function givePictures(
  target: PictureTarget,
  pictures: GivenPictures,
  failed = '拖入图片失败：',
): Promise<boolean> {
  const { node, zone } = target;
  const kind = nodeKind(node.vdType);
  if (!kind?.takePictures || !hasRoom(target, pictures.nodes)) {
    say('这个节点当前不需要再添加图片', true);
    return false;
  }
  try {
    await kind.takePictures(node, pictures, zone);
  } catch (failure) {
    say(`${failed}${failureText(failure)}`, true);
  }
  return true;
}

/** Whether it would take one of these nodes now or, without any, a picture from outside. */
export function hasRoom({ node, zone }: PictureTarget, nodes: readonly CanvasNode[] = []): boolean {
  return nodeKind(node.vdType)?.hasRoomForPictures?.(node, zone, nodes) ?? true;
}
