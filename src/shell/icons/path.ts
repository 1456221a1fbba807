/*
 * Turns a glyph's SVG markup into a single `Path2D` and keeps it by name, so later calls parse
 * nothing. Callers get the kept path itself: whoever adds to it changes that glyph for all.
 */
import type { IconName } from './glyphs';
import { svg } from './svg';

const paths = new Map<IconName, Path2D>();

/** A glyph's lines for a canvas, in a box of 24 × 24; the pen is 1.65 wide there, with round ends. */
export function glyphPath(name: IconName): Path2D {
  const path = paths.get(name) ?? pathOf(name);
  paths.set(name, path);
  return path;
}

function pathOf(name: IconName): Path2D {
  const path = new Path2D();
  const holder = document.createElement('div');
  holder.innerHTML = svg(name);
  for (const element of holder.querySelectorAll<SVGGeometryElement>('path, rect, circle, ellipse')) {
    const turned = element.closest<SVGGElement>('g[transform]');
    path.addPath(outlineOf(element), turned?.transform.baseVal.consolidate()?.matrix);
  }
  return path;
}

function outlineOf(element: SVGGeometryElement): Path2D {
  const outline = new Path2D(element.getAttribute('d') ?? '');
  const at = (name: string) => Number(element.getAttribute(name));
  // A missing attribute reads as 0, so a circle takes both radii from `r`, and a `rect` without
  // `rx` gets square corners.
  const [rx, ry] = [at('rx') || at('r'), at('ry') || at('r')];
  if (element.localName === 'rect') outline.roundRect(at('x'), at('y'), at('width'), at('height'), rx);
  else if (rx) outline.ellipse(at('cx'), at('cy'), rx, ry, 0, 0, 2 * Math.PI);
  return outline;
}
