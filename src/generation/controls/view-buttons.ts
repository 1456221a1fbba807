import './view-buttons.css';
import { html, nothing, type TemplateResult } from 'lit-html';
import type { ViewChoice } from '../modes/plan-presets';
import { choiceButtons } from './fields';

interface Views {
  name: string;
  views: readonly ViewChoice[];
  value: string;
  choose(id: string): void;
}

/** The ways to look at something, each with a word on it. */
export function viewButtons({ name, views, value, choose }: Views): TemplateResult {
  const buttons = views.map(({ id, name, badge, description }) => ({
    id,
    name,
    tip: description,
    face: html`<b>${name}${badge ? html`<i>${badge}</i>` : nothing}</b><small>${description}</small>`,
  }));
  return choiceButtons({ name, look: `view-buttons of-${views.length}`, buttons, value, choose });
}
