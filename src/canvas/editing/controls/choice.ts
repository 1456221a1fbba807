import { html, nothing, type TemplateResult } from 'lit-html';
import { guard } from 'lit-html/directives/guard.js';
import { live } from 'lit-html/directives/live.js';

export interface Option {
  value: string;
  label: string;
  /** What speaks for it or against it, in a few words. */
  note?: string;
  /** More of it, for who rests on it with the pointer. */
  tip?: string;
  /** The address of a mark before it. */
  logo?: string;
  /** Options of the same group stand together under its name. */
  group?: string;
}

export interface Choice {
  /** What is chosen here. */
  name: string;
  /** More of it, for who rests on it with the pointer; the name where there is nothing to add. */
  tip?: string;
  options: readonly Option[];
  value: string;
  /** What stands on the closed list, where that is not the option's label. */
  shown?: string;
  /** Something else decides: the list cannot be opened, and `shown` and `tip` say what. */
  isLocked?: boolean;
  choose?(value: string): void;
}

/** For a list that something else decides: what that is. */
export function lockedBy(reason: string | false | undefined): Pick<Choice, 'isLocked' | 'tip'> {
  return reason ? { isLocked: true, tip: reason } : {};
}

/** A list of which one entry is chosen. */
export function choice({ name, tip = name, options, value, shown, isLocked = false, choose }: Choice): TemplateResult {
  const chosen = options.find((option) => option.value === value);
  const take = ({ currentTarget }: Event) => {
    if (currentTarget instanceof HTMLSelectElement) choose?.(currentTarget.value);
  };
  // Most panels are drawn anew because of something else.
  const entries = guard([value, JSON.stringify(options)], () => entriesOf(options, value));
  return html`
    <select class="field" title=${tip} aria-label=${name} .value=${live(value)} ?disabled=${isLocked} @change=${take}>
      <button type="button">${markOf(chosen)}<span>${shown ?? chosen?.label ?? value}</span></button>
      ${entries}
    </select>
  `;
}

/** A list of which one entry is chosen, with its name above it. */
export function labelledChoice(given: Choice): TemplateResult {
  return html`<label><span class="control-name">${given.name}</span>${choice(given)}</label>`;
}

function entriesOf(options: readonly Option[], value: string): unknown[] {
  const chosen = options.find((option) => option.value === value);
  const groups = [...new Set(options.map(({ group }) => group))].map((group) => {
    const members = options.filter((option) => option.group === group);
    const entries = members.map((option) => entryOf(option, option === chosen));
    return group ? html`<optgroup label=${`${group} · ${members.length}`}>${entries}</optgroup>` : entries;
  });
  return [chosen ? nothing : html`<option hidden value=${value} .selected=${live(true)}></option>`, groups];
}

function entryOf(option: Option, isChosen: boolean): TemplateResult {
  const { value, label, note, tip } = option;
  return html`
    <option value=${value} title=${tip ?? nothing} .selected=${live(isChosen)}>
      ${markOf(option)}<span>${label}</span>${note ? html`<small>${note}</small>` : nothing}
    </option>
  `;
}

function markOf(option?: Option) {
  return option?.logo ? html`<img src=${option.logo} alt="" />` : nothing;
}
