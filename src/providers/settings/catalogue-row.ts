/*
 * Draws the row with the state of a service's model list and the button that calls the given sync.
 * Count and time are read from modelCatalogStatus at every drawing, so a redraw is enough to show
 * a new list.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import type { EngineId } from '../registry/engine-ids';
import { modelCatalogStatus } from '../registry/listed-models';
import type { ShownEngine } from './shown-engine';

/** The engines whose services list their models. */
const WITH_CATALOGUE: readonly EngineId[] = ['dazevi', 'openai', 'deepseek', 'volc', 'custom'];

const JUST_NOW = 60_000;

/** How many models the service has listed, and when; the button asks it again. */
export function catalogueRow({ engine, isSyncing }: ShownEngine, sync: () => void): TemplateResult | typeof nothing {
  if (!WITH_CATALOGUE.includes(engine)) return nothing;
  const { count, syncedAt } = modelCatalogStatus(engine);
  return html`
    <div class="catalogue-row">
      <span id="eng-catalog-state" class=${count > 0 ? 'ready' : ''}>
        ${count > 0 ? `模型目录：${count} 个 · ${timeText(syncedAt)}` : '模型目录尚未同步'}
      </span>
      <button id="eng-sync-models" class="button" type="button" ?disabled=${isSyncing} @click=${sync}>
        ${isSyncing ? '同步中…' : '同步模型'}
      </button>
    </div>
  `;
}

/** "03/05 14:20" */
function timeText(time: number): string {
  // At 59 999 ms this still says 刚刚, at 60 000 ms the date. A time ahead of the clock gives a
  // negative difference and counts as just now.
  if (Date.now() - time < JUST_NOW) return '刚刚';
  const options = { month: '2-digit', day: '2-digit', hour: '2-digit', minute: '2-digit', hour12: false } as const;
  return new Date(time).toLocaleString('zh-CN', options);
}
