/*
 * Keeps one set of numbered nodes for each call of `showNumbers` and draws a badge on every node
 * in it. The registered callback reads the current set whenever badges are asked for, and the
 * returned function replaces that set and redraws the nodes it affects.
 */
import type { CanvasNode } from '../../stage/canvas-node';
import type { Badge } from '../../stage/node-looks';
import { registerBadges } from '../../stage/scene/badges';
import { redrawNodes } from '../../stage/scene/redrawing-nodes';

type Numbers = ReadonlyMap<CanvasNode, number>;

/** Shows the numbers that some nodes have. Answers the function that gives them others. */
export function showNumbers(badgeOf: (number: number) => Badge): (numbers: Numbers) => void {
  let shown: Numbers = new Map();
  registerBadges((node) => {
    const number = shown.get(node);
    // A number of 0 would show no badge, so callers count from 1.
    return number ? [badgeOf(number)] : [];
  });
  return (numbers) => {
    const before = shown;
    // Has to be replaced before the redrawing, which asks for badges again.
    shown = numbers;
    const all = new Set([...before.keys(), ...numbers.keys()]);
    // Nodes that lost their number count too: from a 1, b 2 to b 2, c 1, both a and c are redrawn
    // and b is left alone.
    redrawNodes([...all].filter((node) => before.get(node) !== numbers.get(node)));
  };
}
