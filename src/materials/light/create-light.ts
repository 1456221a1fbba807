import { tryConnect } from '../../canvas/editing/connecting/pairs';
import { makeNode } from '../../canvas/editing/making/make-node';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { requireProject } from '../../canvas/stage/project-scope';
import { say } from '../../canvas/stage/say';
import type { Point } from '../../canvas/stage/view/view';
import { lightKind } from './light-kind';
import type { LightNode } from './light-node';

/** Makes a light at a point, or in the middle of the view, and connects it with a generator that is to take it over. */
export function createLightNode(at?: Point | null, generator?: CanvasNode | null): LightNode | null {
  if (!requireProject()) return null;
  return makeNode(lightKind, {
    ...(at && { near: at }),
    step: '创建光影参数节点',
    prefix: 'lit',
    made(node) {
      if (generator && !tryConnect(node, generator, 'light')) say('光影节点已创建，但未能连接生成节点', true);
      return '已创建光影参数节点';
    },
  });
}
