import type { Card } from '../../canvas/cards/card';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import type { LightSettings } from './light-settings';

/** Sets the light of the generators that it is connected to. */
export type LightNode = Card<{ vdLight: LightSettings; vdLabel: string }>;

export function isLightNode(node: CanvasNode | null | undefined): node is LightNode {
  return node?.vdType === 'light';
}
