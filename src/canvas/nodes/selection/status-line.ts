import { $ } from '../../../shell/page-elements';
import { followSelection } from '../../engine/selection';

/** Answers what it has to say of what is selected, if anything. */
type Status = () => string | undefined;

const statuses: Status[] = [];

/** Says something of the selection in the status bar. Of several, the one that is registered last is heard. */
export function registerSelectionStatus(status: Status): void {
  statuses.push(status);
}

export function startStatusLine(): void {
  followSelection(refreshStatusLine);
}

/** The selection is the same, but what is to be said of it has changed. */
export function refreshStatusLine(): void {
  const field = $('st-sel');
  const said = statuses.toReversed().map((status) => status());
  if (field) field.textContent = said.find(Boolean) ?? '就绪';
}
