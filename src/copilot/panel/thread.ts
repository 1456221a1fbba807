/*
 * Turns a session's thread into lit-html templates: a welcome with suggested requests while
 * nothing has been said, and after that one article for each entry, by its kind. Nothing is kept
 * here, so what is drawn follows from the session passed in. Taking an offer writes to its entry
 * and hands its plan on to be shown.
 */
import './thread.css';
import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from '../../shell/repeat';
import { contextPictures } from '../context/image-context';
import { type Session, type ThreadEntry, tellOfConversation } from '../conversation/sessions';
import { showPlan } from '../plans/plan-work';
import { setCopilotMode } from './modes';
import { planCard } from './plan-card';

/** The first one speaks of as many pictures as there are. */
const suggestions = () => [['多机位4K渲染', `把这${contextPictures().length || 4}张图渲成4K的效果图`], ...SUGGESTIONS];

/**
 * May stand below `suggestions`, which reads it only when called; a call while the module still
 * loads would throw.
 */
const SUGGESTIONS = [
  ['软装提取与选品', '提取这些图的软装并生成选品清单'],
  ['高清放大', '把这些图高清放大2倍'],
  ['运行当前工作流', '运行当前选中的工作流'],
] as const;

/** What has been said and planned; `suggest` puts a request into the field. */
export function thread(session: Session | null, suggest: (request: string) => void): TemplateResult {
  if (!session?.thread.length) return welcome(suggest);
  return html`${repeat(
    session.thread,
    (entry) => entry,
    (entry) => shown(session, entry),
  )}`;
}

/**
 * With 3 pictures at hand the first button asks for 3; with none, `0 || 4` makes it 4.
 */
function welcome(suggest: (request: string) => void): TemplateResult {
  return html`
    <section id="copilot-welcome">
      <h2>今天想怎么操作画布？</h2>
      <p>选中画布中的图片后会自动加入上下文。你可以让我规划工作流、创建节点，或在确认后运行生成。</p>
      <div>
        ${suggestions().map(([label, request]) => html`<button class="button" type="button" @click=${() => suggest(request)}>${label}</button>`)}
      </div>
    </section>
  `;
}

function shown(session: Session, entry: ThreadEntry): TemplateResult {
  // Without a default, a new kind of entry fails the type check here under strict null checks.
  switch (entry.kind) {
    case 'message':
      return said(entry.role, entry.text);
    case 'progress':
      return html`<article class="said by-assistant under-way" role="status"><small>vizu</small><p>${entry.text}</p></article>`;
    case 'plan':
      return html`<article class="said by-assistant"><small>vizu</small>${planCard(session, entry.work)}</article>`;
    case 'offer':
      return said('assistant', entry.text, offer(session, entry));
  }
}

/** Always as plain text, whoever says it. */
function said(role: 'user' | 'assistant', text: string, more: unknown = nothing): TemplateResult {
  return html`<article class="said by-${role}"><small>${role === 'user' ? '你' : 'vizu'}</small><p>${text}</p>${more}</article>`;
}

function offer(session: Session, entry: Extract<ThreadEntry, { kind: 'offer' }>): TemplateResult {
  const take = () => {
    // Kept on the entry itself, so that later drawings leave the button disabled and the offer is
    // taken once.
    entry.isTaken = true;
    setCopilotMode('confirm');
    showPlan(session, entry.plan, entry.request);
    tellOfConversation();
  };
  return html`<button class="button" type="button" ?disabled=${entry.isTaken} @click=${take}>切换为规划并确认</button>`;
}
