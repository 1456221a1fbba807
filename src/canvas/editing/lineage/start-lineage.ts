/*
 * Adds an entry to the canvas menu that hides or shows all lines, and one to the menu of pictures
 * for the lines of that picture alone.
 */
import { linesGloballyHidden } from '../../graph/edges/line-visibility';
import { registerCanvasMenu, registerNodeMenu } from '../../stage/menu/menu-offers';
import { setLinesGloballyHidden } from './hiding-lines';
import { linksEntry } from './link-entries';

/** Lets the user hide lines that are in the way. */
export function startLineage(): void {
  registerCanvasMenu(() => {
    // Read once for icon, label and action, so the entry does what its label says.
    const isHidden = linesGloballyHidden();
    return [
      {
        section: 'view',
        before: 'fit',
        id: 'lines',
        icon: isHidden ? 'eyeOff' : 'eye',
        label: isHidden ? '显示所有连线' : '隐藏所有连线',
        run: () => setLinesGloballyHidden(!isHidden),
      },
    ];
  });
  registerNodeMenu(['image'], (picture) => [linksEntry(picture)]);
}
