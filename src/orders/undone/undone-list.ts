/*
 * Draws the undone results of the open project into the element `list-undone`, and draws them anew
 * when a project opens, the canvas changes or the results themselves change. It holds no state:
 * each drawing asks `undoneResults` afresh, and the button of a row hands its record to
 * `putBackResult`.
 */
import './undone-list.css';
import { html, render, type TemplateResult } from 'lit-html';
import { openPictures } from '../../canvas/kinds/image/viewer/lightbox';
import { followMutations } from '../../canvas/stage/after-mutation';
import { projectScope } from '../../canvas/stage/project-scope';
import type { NodeRecord } from '../../contract/canvas-state';
import { icon } from '../../shell/icons';
import { $ } from '../../shell/page-elements';
import { whileBusy } from '../../shell/user-action';
import { putBackResult } from './put-back';
import { bringUndoneAlong, followUndoneResults, undoneResults } from './undone-results';

/** Keeps the list of results true that were undone, in the drawer with the project's pictures. */
export function startUndoneList(): void {
  addEventListener('project-ready', () => {
    const scope = projectScope();
    // Not awaited: the list appears at once with what is known.
    if (scope) void bringUndoneAlong(scope);
    show();
  });
  followMutations('list', show);
  followUndoneResults(show);
}

function show(): void {
  const place = $('list-undone');
  if (!place) return;
  const results = undoneResults();
  place.hidden = results.length === 0;
  render(html`<summary>已撤销的生成图片 ${results.length}</summary><ul>${results.map(row)}</ul>`, place);
}

function row(record: NodeRecord): TemplateResult {
  const title = String(record.label || record.styleName || '图片');
  const results = Array.isArray(record.results) ? record.results : [];
  // Without a `src`, the result at `cur` is shown; a missing `cur` counts as 0, so results ['a',
  // 'b'] with `cur` 1 give 'b'.
  const src = String(record.src || results[Number(record.cur) || 0] || '');
  return html`
    <li>
      <button class="button quiet" type="button" title="查看图片" @click=${() => openPictures([{ src, title }])}>
        ${icon('image', 16)}<span>${title}</span>
      </button>
      <button class="button" type="button" title="放回画布" @click=${whileBusy(() => putBackResult(record))}>放回</button>
    </li>
  `;
}
