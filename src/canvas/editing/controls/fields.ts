import { html, nothing, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { type IconName, icon } from '../../../shell/icons';

interface Text {
  name: string;
  value: string;
  placeholder: string;
  /** One line of it is enough. */
  isShort?: boolean;
  /** Why it cannot be written now. */
  isOff?: string | false;
  write(text: string): void;
}

/** Words of the user's own. Each letter counts at once. */
export function textField({ name, value, placeholder, isShort, isOff, write }: Text): TemplateResult {
  const take = ({ currentTarget }: Event) => {
    if (currentTarget instanceof HTMLInputElement || currentTarget instanceof HTMLTextAreaElement) {
      write(currentTarget.value);
    }
  };
  const field = isShort
    ? html`
        <input
          class="field"
          .value=${live(value)}
          placeholder=${placeholder}
          autocomplete="off"
          ?disabled=${!!isOff}
          @input=${take}
        />
      `
    : html`
        <textarea
          class="field"
          .value=${live(value)}
          placeholder=${placeholder}
          ?disabled=${!!isOff}
          @input=${take}
        ></textarea>
      `;
  return html`<label class="control-text" title=${isOff || nothing}><span class="control-name">${name}</span>${field}</label>`;
}

interface Slider {
  name: string;
  value: number;
  range: { least: number; most: number; step?: number };
  /** The value in words. */
  shown: string;
  /** Why it cannot be moved now. */
  isOff?: string | false;
  move(value: number): void;
}

export function slider({ name, value, range, shown, isOff, move }: Slider): TemplateResult {
  const { least, most, step = 1 } = range;
  const take = ({ currentTarget }: Event) => {
    if (currentTarget instanceof HTMLInputElement) move(currentTarget.valueAsNumber);
  };
  return html`
    <label class="control-slider ${isOff ? 'off' : ''}" title=${isOff || nothing}>
      <span class="control-name">${name}<output>${shown}</output></span>
      <input
        type="range"
        aria-label=${name}
        min=${least}
        max=${most}
        step=${step}
        .value=${live(`${value}`)}
        .style=${`--value: ${(100 * (value - least)) / (most - least)}%`}
        ?disabled=${!!isOff}
        @input=${take}
      />
    </label>
  `;
}

interface Button {
  id: string;
  name: string;
  tip?: string;
  /** What stands in the button, where the name alone does not say it. */
  face?: TemplateResult;
  /** What stands there in place of the name. */
  glyph?: IconName;
}

interface Buttons {
  /** What is chosen here. */
  name: string;
  /** What its styles go by. */
  look: string;
  buttons: readonly Button[];
  /** The id of the one that is on, if any is. */
  value: string | null;
  /** Why none can be chosen now. */
  isOff?: string | false;
  choose(id: string): void;
}

/** A few choices, all of them in view. */
export function choiceButtons({ name, look, buttons, value, isOff, choose }: Buttons): TemplateResult {
  return html`
    <div class=${look} role="group" aria-label=${name}>
      ${buttons.map(
        (button) => html`
          <button
            type="button"
            class=${button.id === value ? 'on' : ''}
            title=${isOff || button.tip || nothing}
            aria-label=${button.glyph ? button.name : nothing}
            aria-pressed=${button.id === value}
            ?disabled=${!!isOff}
            @click=${() => choose(button.id)}
          >${button.glyph ? icon(button.glyph, 14) : (button.face ?? button.name)}</button>
        `,
      )}
    </div>
  `;
}
