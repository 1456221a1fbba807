/*
 * Draws a table of the registered model notes, one row for each, sorted by engine. `rank` gives
 * the place of the engine and `row` fills in sizes and ratios for models that make pictures, or a
 * short statement of their kind for the rest.
 */
import './model-table.css';
import { html, type TemplateResult } from 'lit-html';
import { vendorMeta } from '../registry/capabilities';
import { engineOf } from '../registry/engines';
import { type ModelNote, NOTES } from '../registry/model-registry';
import { aspectsText, sizesText } from './capability-text';

const FIRST_ENGINES = ['dazevi', 'volc', 'runninghub', 'openai', 'deepseek', 'any'];

const KINDS = { generate: '生图', vision: '识图', chat: '对话' };

/** What every known model can do. */
export function modelTable(): TemplateResult {
  // Sorting works in place, so a copy protects the shared `NOTES`. Notes of equal rank keep their
  // registry order.
  const inOrder = [...NOTES].sort((one, other) => rank(one) - rank(other));
  return html`
    <table class="model-table">
      <caption>模型特性表 <small>基础能力本地登记 · 可用模型按平台同步</small></caption>
      <thead><tr><th scope="col">模型</th><th scope="col">规格与定位</th></tr></thead>
      <tbody>${inOrder.map(row)}</tbody>
    </table>
  `;
}

function rank({ engine }: ModelNote): number {
  const place = FIRST_ENGINES.indexOf(engine);
  // 'dazevi' gets 0 and 'any' gets 5; an engine that is not listed gets 6 and so comes after them
  // all.
  return place < 0 ? FIRST_ENGINES.length : place;
}

function row({ engine, id, model, type, note }: ModelNote): TemplateResult {
  const makesPictures = type === 'generate';
  return html`
    <tr>
      <th scope="row">
        <div>
          <img src=${vendorMeta(engine, id).logo} alt="" />
          <b>${model}</b>
          <small>${engineOf(engine)?.label ?? '通用兼容'} · ${KINDS[type]}</small>
        </div>
      </th>
      <td>
        <span>${makesPictures ? sizesText(engine, id) : `仅${KINDS[type]}`}</span>
        <span>${makesPictures ? aspectsText(engine, id) : '不用于生图'}</span>
        <p>${note.replace('✅', '✔')}</p>
      </td>
    </tr>
  `;
}
