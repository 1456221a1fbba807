/*
 * Draws the latest entries of the cost log as a list, or a hint when there are none. It is drawn
 * anew when a project is ready and whenever the log changes, so whatever is restored or counted at
 * the start shows up by itself.
 */
import './history-list.css';
import { html, render, type TemplateResult } from 'lit-html';
import { engineOf } from '../../providers/registry/engines';
import { aliasOf } from '../../providers/registry/model-names';
import { logBoot } from '../../shell/boot-log';
import { guarded } from '../../shell/guarded';
import { icon } from '../../shell/icons';
import { $ } from '../../shell/page-elements';
import { fmtTime, joined } from '../../shell/texts';
import { followCosts, type GenerationLogEntry, readCosts, restoreCosts } from './generation-log';
import { countLeftWords } from './logged-words';

const MOST = 20;

/** Keeps the list of the latest runs true, in the drawer with the project's pictures. */
export function startHistoryList(): void {
  addEventListener('project-ready', renderHistory);
  followCosts(renderHistory);
  void guarded(async () => {
    // Comes before the counting: `addCost` then finds the ids that the restored log holds, and
    // does not enter them again with the present time.
    await restoreCosts();
    await countLeftWords();
  });
}

function renderHistory(): void {
  const place = $('list-history');
  if (!place) return;
  // The log has its newest entry last, so the end is taken and turned round: of 25 entries, the
  // 25th down to the 6th.
  const entries = readCosts().slice(-MOST).reverse();
  logBoot(`renderHistory: ${entries.length} 条`);
  render(
    entries.length
      ? html`<ul>${entries.map(row)}</ul>`
      : html`<p class="list-hint">还没有生成记录——选中图、配配方、点生成</p>`,
    place,
  );
}

function row({ t, engine, n, model, what }: GenerationLogEntry): TemplateResult {
  return html`
    <li>
      ${icon('generate', 16)}
      <b>${fmtTime(t)} · ${what || `${n} 张`}</b>
      <small>${joined(engineOf(engine)?.label ?? engine, model && aliasOf(model))}</small>
    </li>
  `;
}
