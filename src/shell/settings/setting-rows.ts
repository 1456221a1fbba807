import { html, type TemplateResult } from 'lit-html';

/** A setting: its name and a line about it, and the control that changes it. */
export function settingRow(name: string, description: string, control: TemplateResult): TemplateResult {
  return html`
    <div class="setting-row">
      <div>
        <h3>${name}</h3>
        <p>${description}</p>
      </div>
      ${control}
    </div>
  `;
}

/** One choice of a few, the stored one marked. */
export function choiceOf<Value extends string>(
  name: string,
  choices: Record<Value, string>,
  chosen: NoInfer<Value>,
  choose: (value: Value) => void,
): TemplateResult {
  const values = Object.keys(choices) as Value[];
  return html`
    <div class="segments" role="group" aria-label=${name}>
      ${values.map(
        (value) =>
          html`<button class=${value === chosen ? 'on' : ''} type="button" aria-pressed=${value === chosen} @click=${() => choose(value)}>${choices[value]}</button>`,
      )}
    </div>
  `;
}
