import { html, type TemplateResult } from 'lit-html';
import { select } from '../../canvas/editing/selection/selection';
import { icon } from '../../shell/icons';

/** At the end of a panel's head: the user has done with the node. */
export function leaveButton(): TemplateResult {
  const leave = (event: Event) => {
    // A click on the panel would select the node again.
    event.stopPropagation();
    select();
  };
  return html`
    <button class="icon-button" type="button" title="取消选择" aria-label="取消选择" @click=${leave}>${icon('close', 14)}</button>
  `;
}
