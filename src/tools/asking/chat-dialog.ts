import './dialogs.css';
import { html, nothing, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { pictureName } from '../../canvas/kinds/image/image-node';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { type ProjectScope, requireProject } from '../../canvas/stage/project-scope';
import { say } from '../../canvas/stage/say';
import { loadConfigs } from '../../providers/engine-configs';
import { PROVIDERS } from '../../providers/registry/engines';
import { loadVisionConfig, SET_UP_VISION, visionModelOf } from '../../providers/vision';
import { closeButton, openDialog } from '../../shell/dialogs';
import { guarded } from '../../shell/guarded';
import { addTurn, askNext, type ChatTurn, conversationOf, followConversations } from './conversation';
import { takeToTalkAbout } from './vision-question';

/** The engines that talk, and not only make pictures, in the order in which all engines are offered. */
const TALKING = ['dazevi', 'custom', 'openai', 'deepseek'] as const;
type TalkingEngine = (typeof TALKING)[number];

/** Why nobody talks: there is no key, or only for engines that make nothing but pictures. */
function noTalker(): string {
  const hasKeys = Object.values(loadConfigs()).some(({ apiKey }) => apiKey);
  return hasKeys
    ? `已填写 Key 的引擎只能生图，不能对话：请先在 设置 → 引擎 ${SET_UP_VISION}`
    : '请先在 设置 → 引擎 配置至少一个 API Key';
}

/** What was written and not sent: a press beside the dialog closes it, and does not cost a long question. */
const unsent = new WeakMap<ProjectScope, string>();

/**
 * Lets the user talk about the project, and about a picture if there is one. An answer that stands on the canvas can be read
 * to its end here, also where no engine is set up, and talked about further.
 */
export function openChat(source: CanvasNode | null, said = ''): void {
  const scope = requireProject();
  if (!scope) return;
  const configs = loadConfigs();
  const engines = TALKING.filter((engine) => configs[engine]?.apiKey);
  const preferred = loadVisionConfig()?.engineId;
  const first = engines.find((engine) => engine === preferred) ?? engines[0];
  if (!first && !said.trim()) {
    say(noTalker(), true);
    return;
  }
  let engineId = first;
  let model = engineId ? talkingModelOf(engineId) : '';
  let question = unsent.get(scope) ?? '';
  const about = source && takeToTalkAbout(source);
  const turns = conversationOf(scope);
  // Who only reads it here does not send it along with every later question.
  const opened: ChatTurn = { question: '', answer: said.trim() };
  const isKnown = () => !opened.answer || turns.some(({ answer }) => answer === opened.answer);
  const isWaiting = () => turns.some(isThinking);

  const content = () => html`
    <header>
      <h2>岚筑对话</h2>
      <p>${source ? '已附当前选中图片' : '未附图'}</p>
      ${closeButton(close)}
    </header>
    ${engineId ? talkerFields() : nothing}
    <div class="chat-turns" role="log">
      ${
        source
          ? html`<p>已带上当前选中的「${pictureName(source) || '图片'}」。你可以直接问空间、材质、灯光、构图或改图建议。</p>`
          : nothing
      }
      ${(isKnown() ? turns : [...turns, opened]).map(shownTurn)}
    </div>
    <footer>
      <textarea
        class="field"
        aria-label="问题"
        placeholder="输入设计问题，Enter 发送，Shift+Enter 换行"
        .value=${live(question)}
        @input=${(event: Event) => (question = writtenIn(event))}
        @keydown=${sendByKey}
      ></textarea>
      <button class="button primary" type="button" ?disabled=${isWaiting()} @click=${() => guarded(send)}>发送</button>
    </footer>
  `;
  const talkerFields = () => html`
    <div class="chat-model">
      <select class="field" aria-label="引擎" @change=${chooseEngine}>
        ${engines.map((id) => html`<option value=${id} ?selected=${id === engineId}>${PROVIDERS[id].label}</option>`)}
      </select>
      <input class="field" aria-label="模型" placeholder="模型 ID" .value=${live(model)} @input=${(event: Event) => (model = writtenIn(event))} />
    </div>
  `;
  const dialog = openDialog({ width: 520, content: content(), onBackdrop: close, onEscape: close });
  dialog.element.id = 'chat-dialog';
  dialog.element.classList.add('asking-dialog');
  dialog.element.querySelector('textarea')?.focus();
  readFrom(turns.findLastIndex(({ answer }) => answer === opened.answer));
  // One that was closed while the model was thinking shows its answer, too.
  const unfollow = followConversations(() => {
    draw();
    readFrom(-1);
  });

  function draw(): void {
    dialog.update(content());
  }

  /** Shows a question with the beginning of its answer, which can be long; the last one without a place. */
  function readFrom(turn: number): void {
    const log = dialog.element.querySelector('.chat-turns');
    const shown = [...(log?.querySelectorAll('section') ?? [])].at(turn);
    if (log && shown) log.scrollBy({ top: shown.getBoundingClientRect().top - log.getBoundingClientRect().top });
  }

  function chooseEngine({ target }: Event): void {
    const chosen = engines.find((id) => target instanceof HTMLSelectElement && id === target.value);
    if (!chosen) return;
    engineId = chosen;
    model = talkingModelOf(chosen);
    draw();
  }

  function sendByKey(event: KeyboardEvent): void {
    if (event.key !== 'Enter' || event.shiftKey || event.isComposing) return;
    event.preventDefault();
    void guarded(send);
  }

  async function send(): Promise<void> {
    const asked = question.trim();
    if (!asked || isWaiting() || !scope) return;
    if (!engineId) {
      say(noTalker(), true);
      return;
    }
    const talker = { engineId, model: model.trim() || talkingModelOf(engineId) };
    if (!talker.model) {
      say('请先填写对话使用的模型 ID', true);
      return;
    }
    question = '';
    if (!isKnown()) addTurn(scope, opened);
    await askNext(scope, asked, talker, about);
  }

  function close(): void {
    if (scope) unsent.set(scope, question);
    unfollow();
    dialog.close();
  }
}

function isThinking({ answer, failure }: ChatTurn): boolean {
  return answer === undefined && failure === undefined;
}

function shownTurn(turn: ChatTurn): TemplateResult {
  const { question, answer, failure } = turn;
  return html`
    <section>
      ${question && html`<p class="from-user">${question}</p>`}
      ${
        isThinking(turn)
          ? html`<p class="is-faint">思考中…</p>`
          : html`<p class=${failure ? 'is-failed' : ''}>${failure ? `请求失败：${failure}` : answer}</p>`
      }
    </section>
  `;
}

/** That of an engine of the user's own makes pictures: who wants to talk to another one there names it. */
function talkingModelOf(engineId: TalkingEngine): string {
  return engineId === 'custom' ? '' : visionModelOf(engineId);
}

function writtenIn({ target }: Event): string {
  return target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement ? target.value : '';
}
