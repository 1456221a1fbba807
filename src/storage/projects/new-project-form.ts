/*
 * Builds a form that hands itself to `createProject` when it is submitted, by button or Enter key.
 */
import './new-project-form.css';
import { html, nothing, type TemplateResult } from 'lit-html';
import { userAction } from '../../shell/user-action';
import { createProject } from './project-actions';

/** The field and the button that make a new project, with these ids on the page. */
export function newProjectForm(placeholder: string, ids?: { field: string; button: string }): TemplateResult {
  // `nothing` leaves the attribute out, so forms without ids do not share an empty one.
  return html`
    <form class="new-project" @submit=${submit}>
      <input id=${ids?.field ?? nothing} class="field" name="name" placeholder=${placeholder} aria-label="项目名称" autocomplete="off" />
      <button id=${ids?.button ?? nothing} class="button primary">新建项目</button>
    </form>
  `;
}

const create = userAction(async (form: HTMLFormElement) => {
  // After a cancelled or refused creation, the typed name stays for another try.
  if (await createProject(String(new FormData(form).get('name')))) form.reset();
});

function submit(event: SubmitEvent): void {
  // Otherwise the browser would send the form itself and load the page anew.
  event.preventDefault();
  if (event.currentTarget instanceof HTMLFormElement) void create(event.currentTarget);
}
