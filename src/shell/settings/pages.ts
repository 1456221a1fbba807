import './settings.css';
import { html, type TemplateResult } from 'lit-html';
import { type Dialog, openDialog } from '../dialogs';
import { guarded } from '../guarded';
import { walkWithArrows } from '../keys/walk-with-arrows';
import { inSections, type Placed } from '../list-sections';

/** What the user likes and has, how the application runs, and what it is. */
const SECTIONS = ['user', 'system', 'about'] as const;

/** One page of the settings dialog. */
interface SettingsPage extends Placed<(typeof SECTIONS)[number]> {
  id: string;
  label: string;
  /** Fills the page each time it is shown. `body` is new and empty then. */
  render(body: HTMLElement): void;
  /** Runs before what `render` has filled goes, in whatever way the page is left or the dialog closed. */
  left?(): void;
}

const SET_PAGES = new Map<string, SettingsPage>();

/** The page that is shown, or was shown last. */
let setPage = 'interface';
let dialog: Dialog | undefined;
/** The page whose body is there now. */
let filledPage: SettingsPage | undefined;

/** Adds a page to the settings dialog, in place of an earlier one with the same id. */
export function registerSettingsPage(page: SettingsPage): void {
  SET_PAGES.set(page.id, page);
}

/** Shows a page of the settings, the one seen last unless told otherwise. */
export function openSettings(pageId = setPage): void {
  setPage = pageId;
  if (dialog) renderSettings(dialog);
  else dialog = openFrame();
  // The button that led here may have gone with its page.
  const { element } = dialog;
  if (!element.contains(document.activeElement)) element.querySelector<HTMLElement>('nav .on')?.focus();
}

export function closeSettings(): void {
  leavePage();
  dialog?.close();
  dialog = undefined;
}

function openFrame(): Dialog {
  const opened = openDialog({ label: '设置', content: html``, onBackdrop: closeSettings, onEscape: closeSettings });
  opened.element.id = 'settings-mask';
  renderSettings(opened);
  const navigation = opened.element.querySelector('nav');
  if (navigation) walkWithArrows(navigation);
  return opened;
}

function renderSettings({ update }: Dialog): void {
  const pages = inSections(SECTIONS, [...SET_PAGES.values()]).flat();
  const page = SET_PAGES.get(setPage) ?? pages[0];
  if (!page) return;
  leavePage();
  // A new one for each page: nothing of the last page is left in it, and it starts at its top.
  const body = document.createElement('div');
  body.id = 'set-body';
  update(frame(pages, page, body));
  filledPage = page;
  page.render(body);
}

function leavePage(): void {
  const page = filledPage;
  filledPage = undefined;
  void guarded(() => page?.left?.());
}

function frame(pages: SettingsPage[], current: SettingsPage, body: HTMLElement): TemplateResult {
  return html`
    <nav aria-label="设置">
      ${pages.map(
        ({ id, label }) =>
          html`<button
            class=${id === current.id ? 'on' : ''}
            type="button"
            aria-current=${id === current.id ? 'page' : 'false'}
            @click=${() => openSettings(id)}
          >${label}</button>`,
      )}
    </nav>
    ${body}
  `;
}
