/*
 * Draws one plan as a card and turns its buttons into calls on the plan's work. The card keeps no
 * state: planCard reads the session and the PlanWork anew on each call, and what a click changes
 * is written to that same PlanWork or done by the functions it calls. Handlers that change
 * something here call tellOfConversation afterwards, since writing to a plain object announces
 * nothing by itself. The phase, together with what is missing, placed or begun, decides which
 * buttons appear and which are disabled.
 */
import './plan-card.css';
import { html, nothing, type TemplateResult } from 'lit-html';
import { failureText } from '../../contract/plain';
import { loadConfigs } from '../../providers/engine-configs';
import { engineToSetUp } from '../../providers/settings/engine-choice';
import { openEngineSettings } from '../../providers/settings/engine-page';
import { type IconName, icon } from '../../shell/icons';
import { joined } from '../../shell/texts';
import { type Session, tellOfConversation } from '../conversation/sessions';
import type { PlanKind, PlanStep, PlanWork } from '../plans/plan';
import { carryOutPlan, placePlan, shownDetails, stopPlan } from '../plans/plan-work';
import { picturesToCome, questionsToCome } from '../plans/run-nodes';
import { setCopilotMode } from './modes';

const ICONS: Record<PlanKind, IconName> = {
  render: 'generate',
  soft: 'soft',
  upscale: 'upscale',
  layout: 'book',
  workflow: 'workflow',
};

const MISSING = '当前缺少所需 API 配置，先检查节点或完成引擎设置。';

/** A plan with what it would do and buy, how it goes, and the buttons that decide on it. */
export function planCard(session: Session, work: PlanWork): TemplateResult {
  // These are copies for this one drawing, so the handlers below must write to `work` itself;
  // assigning to `phase` or `hasFailed` would be lost.
  const { plan, phase, steps, hasFailed } = work;
  const missing = plan.missing();
  const isWorking = phase === 'placing' || phase === 'running';
  const isFree = phase === 'ready' && !session.isBusy;
  // The first text that is not empty wins: words set on the work, then the missing configuration,
  // then the plan's notes, then the default. A failure message therefore hides the notes for as
  // long as `work.words` holds it.
  const words = work.words || (missing ? MISSING : plan.notes().join('') || '确认后将按画布依赖关系运行。');
  const better = phase === 'ready' && !work.nodeIds ? plan.better?.() : null;
  // Leaves the phase alone, so the plan is not dropped and its run button stays usable in chat
  // mode.
  const talkOnly = () => {
    setCopilotMode('chat');
    work.words = '当前为只聊不改模式，尚未修改画布。';
    tellOfConversation();
  };
  // A rejection ends up as the card's status text instead of going unhandled.
  const place = () =>
    placePlan(session, work).catch((failure) => {
      Object.assign(work, { words: failureText(failure), hasFailed: true });
      tellOfConversation();
    });
  return html`
    <section class="plan-card" data-plan=${plan.kind} data-phase=${phase} aria-label=${plan.title}>
      <header>
        ${icon(ICONS[plan.kind], 18)}
        <div>
          <h3>${plan.title}</h3>
          <small>计划已生成，执行前可检查图片与批次</small>
        </div>
      </header>
      <dl>${shownDetails(work).map(([name, value]) => html`<dt>${name}</dt><dd>${partsOf(value)}</dd>`)}</dl>
      ${steps.length ? html`<ol>${steps.map(stepLine)}</ol>` : nothing}
      <p class="plan-status" data-failed=${hasFailed || nothing} role="status">${words}</p>
      ${better ? html`<button class="button" type="button" data-act="better" @click=${() => takeBetter(better.take)}>${better.label}</button>` : nothing}
      ${
        phase === 'done'
          ? nothing
          : html`<footer>
              ${isWorking ? html`<button class="button" type="button" data-act="stop" ?disabled=${work.stop.signal.aborted} @click=${() => stopPlan(session, work)}>停止</button>` : nothing}
              ${isWorking || work.isBegun ? nothing : html`<button class="button quiet" type="button" data-act="chat" @click=${talkOnly}>只聊不改</button>`}
              ${
                plan.place && !work.isBegun && !isWorking
                  ? html`<button class="button" type="button" data-act="place" ?disabled=${!isFree || !!work.nodeIds} @click=${place}>${work.nodeIds ? '已放到画布' : '放到画布'}</button>`
                  : nothing
              }
              ${
                missing
                  ? html`<button class="button primary" type="button" data-act="set-up" @click=${() => openEngineSettings(engineToSetUp(missing, loadConfigs()))}>去设置</button>`
                  : html`<button class="button primary" type="button" data-act="run" ?disabled=${!isFree} @click=${() => carryOutPlan(session, work)}>${runLabel(work)}</button>`
              }
            </footer>`
      }
    </section>
  `;
}

function partsOf(value: string): TemplateResult[] {
  // The lookbehind splits after each 、 and keeps it: 客厅、餐厅 becomes 客厅、 and 餐厅.
  return value.split(/(?<=、)/).map((part) => html`<span>${part}</span>`);
}

function takeBetter(take: () => void): void {
  take();
  tellOfConversation();
}

/** The button counts what it buys. */
function runLabel({ plan, phase, nodeIds, isBegun }: PlanWork): string {
  if (phase === 'running') return '运行中';
  // Once nodes are placed, the counts come from those nodes; with none, or an empty list, they
  // come from the plan.
  const [pictures, questions] = nodeIds?.length
    ? [picturesToCome(nodeIds), questionsToCome(nodeIds)]
    : [plan.toBuy(), plan.toAsk?.()];
  // A count of zero is passed as false, not as 0. With 3 pictures and no `toAsk`, the parts are
  // 确认运行, 3 张 and false.
  return joined(isBegun ? '继续' : '确认运行', !!pictures && `${pictures} 张`, !!questions && `提问 ${questions} 次`);
}

function stepLine({ name, words, state }: PlanStep): TemplateResult {
  return html`<li data-state=${state}><b>${name}</b><span>${words}</span></li>`;
}
