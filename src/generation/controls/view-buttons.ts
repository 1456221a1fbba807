import './view-buttons.css';
import { html, nothing, type TemplateResult } from 'lit-html';
import { choiceButtons } from '../../canvas/editing/controls/fields';
import type { ViewChoice } from '../recipes/plan-presets';

interface Views {
  name: string;
  views: readonly ViewChoice[];
  value: string;
  /** Why none can be chosen now. */
  isOff?: string | false;
  choose(id: string): void;
}

/** The ways to look at something, each with a word on it. */
export function viewButtons({ name, views, value, isOff, choose }: Views): TemplateResult {
  const buttons = views.map(({ id, name, badge, description }) => ({
    id,
    name,
    tip: description,
    face: html`<b>${name}${badge ? html`<i>${badge}</i>` : nothing}</b><small>${description}</small>`,
  }));
  return choiceButtons({ name, look: `view-buttons of-${views.length}`, buttons, value, isOff, choose });
}
