import { html, type TemplateResult } from 'lit-html';
import { followSaves } from '../../../canvas/stage/into-project';
import type { ProjectRecord } from '../../../contract/projects';
import { request } from '../../../desktop/seam';
import { guarded } from '../../../shell/guarded';
import { icon } from '../../../shell/icons';
import { fmtDate } from '../../../shell/texts';
import { openProject } from '../open-project';

/** How many of the account's newest projects have a card. */
const SHOWN_PROJECTS = 5;
const MOST_COVERS = 8;

/** The cards' pictures as data URLs. */
const welcomeBackgroundCache = new Map<string, string>();
// The picture may have gone, or there may be a better one.
followSaves(({ project }) => void welcomeBackgroundCache.delete(coverName(project)));

/** Another project can come into the folder of one that was deleted. */
function coverName({ id, path }: ProjectRecord): string {
  return `${id} ${path}`;
}

/** The newest projects as cards; the very newest takes the whole row. */
export function recentProjects(projects: ProjectRecord[]): TemplateResult {
  const cards = projects.slice(0, SHOWN_PROJECTS).map(card);
  return html`
    <div id="recent-grid">
      ${
        cards.length > 0 ? cards : html`<p>还没有项目。在下方输入客户项目名（如：样板间-三居室140㎡），开始第一单。</p>`
      }
    </div>
  `;
}

/** Puts a picture of its project on each card, as soon as it is there. */
export function showCovers(dialog: HTMLElement, projects: ProjectRecord[]): void {
  for (const [place, card] of dialog.querySelectorAll<HTMLElement>('.recent-card').entries()) {
    const project = projects[place];
    if (project) void applyProjectCardCover(card, project);
  }
}

function card(project: ProjectRecord, place: number): TemplateResult {
  const date = fmtDate(project.lastOpened);
  return html`
    <button class="recent-card" type="button" title=${project.path} @click=${() => guarded(() => openProject(project))}>
      ${
        place === 0
          ? html`<small>继续最近项目</small><b>${project.name}</b><small>${date}</small>${icon('refresh', 20)}`
          : html`<b>${project.name}</b><small>最近打开：${date}</small>`
      }
    </button>
  `;
}

async function applyProjectCardCover(card: HTMLElement, project: ProjectRecord): Promise<void> {
  const name = coverName(project);
  const cover = welcomeBackgroundCache.get(name) ?? (await readCover(project.path));
  // The dialog may have been closed, and opened anew with other cards.
  if (!cover || !card.isConnected) return;
  if (!welcomeBackgroundCache.has(name) && welcomeBackgroundCache.size >= MOST_COVERS) {
    const [oldest] = welcomeBackgroundCache.keys();
    welcomeBackgroundCache.delete(oldest ?? '');
  }
  welcomeBackgroundCache.set(name, cover);
  card.style.setProperty('--vd-card-cover', `url("${cover}")`);
  card.classList.add('has-cover');
}

async function readCover(projectPath: string): Promise<string> {
  try {
    const answer = await request('project:cover', { projectPath });
    return answer.ok ? answer.dataURL : '';
  } catch {
    // A card does without.
    return '';
  }
}
