import './quick-start.css';
import { html, nothing, render, type TemplateResult } from 'lit-html';
import type { Size } from '../../canvas/stage/media/pictures';
import { canvasNodes } from '../../canvas/stage/node-list';
import { type ProjectScope, projectScope } from '../../canvas/stage/project-scope';
import { say } from '../../canvas/stage/say';
import { seenRect } from '../../canvas/stage/scene/hand';
import { isWithin } from '../../canvas/stage/view/boxes';
import { fitToNodes } from '../../canvas/stage/view/fitting';
import { seenWorld } from '../../canvas/stage/view/on-screen';
import { failureText } from '../../contract/plain';
import { GUIDE_PROJECT } from '../../contract/projects';
import { icon } from '../../shell/icons';
import { openLayer } from '../../shell/keys/layers';
import { $ } from '../../shell/page-elements';
import { canvasPhase } from '../../storage/canvas/canvas-phase';
import { openWelcome } from '../../storage/projects';
import { cardPlace, spotAround } from './placing';
import { STEPS, type Step } from './quick-start-steps';
import { type QuickStartState, quickStartState, saveState } from './state';

/** In milliseconds. */
const LOOK = 450;
const ADVANCE = 620;
const AUTO_SHOW = 900;
const NOTICE = 2600;

/** What the card needs beside what it speaks of, in pixels. */
const CARD_ROOM = 376;

let root: HTMLElement | undefined;
let letGo = () => {};
let notice = '';
let isStepComplete = false;
/** The user has come back to the step: only a press goes on. */
let isLookedAtAgain = false;
/** What has been brought into view: from then on, the view is the user's. */
let shownId: string | undefined;

let polling: ReturnType<typeof setInterval> | undefined;
let advancing: ReturnType<typeof setTimeout> | undefined;
let showing: ReturnType<typeof setTimeout> | undefined;
let noticed: ReturnType<typeof setTimeout> | undefined;

/** Leads the user from the first step on: in a project of their own, which the guide is not. */
export function start(): void {
  remove();
  saveState({ status: 'active', step: 0, generatorId: undefined });
  renderCard();
  if (ownProject()) return;
  say('快速上手从你自己的项目开始：新建一个，或打开已有的');
  void openWelcome();
}

function ownProject(): ProjectScope | null {
  const scope = projectScope();
  return scope?.project.id === GUIDE_PROJECT ? null : scope;
}

/** Shows the guide where the user has left it. */
export function resume(): void {
  if (!ownProject()) return;
  saveState({ status: 'active', step: Math.min(quickStartState().step, STEPS.length - 1) });
  renderCard();
}

/** Puts it off: it comes back when the user asks for it. */
export function pause(): void {
  saveState({ status: 'paused' });
  remove();
}

/** Puts the quick start off by the user's own hand: who has closed it by chance wants to know where it is. */
function putOff(): void {
  pause();
  say('引导已收起，可以在头像菜单里点“快速上手”再打开');
}

export function reset(): void {
  saveState({ status: 'new', step: 0, generatorId: undefined });
  remove();
  maybeAutoShow();
}

export function getState(): QuickStartState {
  return { ...quickStartState() };
}

/** Shows the guide by itself: once, on the first empty project, and where the user is in the middle of it. */
export function maybeAutoShow(): void {
  clearTimeout(showing);
  // Its last words are about the first picture, which another project does not have.
  if (quickStartState().status === 'done') remove();
  showing = setTimeout(() => {
    const { status } = quickStartState();
    // What is still being loaded is no empty project. It tells when it is ready.
    if (canvasPhase().is !== 'open') return;
    if (status === 'active' || (status === 'new' && canvasNodes().length === 0)) resume();
  }, AUTO_SHOW);
}

/** Follows what it speaks of. */
export function placeCard(): void {
  const card = root?.querySelector<HTMLElement>('.qs-card');
  const spot = root?.querySelector<HTMLElement>('.qs-spot');
  if (!card || !spot || isCovered()) return;
  const target = targetRect(currentStep());
  spot.hidden = !target || quickStartState().status === 'done';
  if (target) {
    for (const [side, length] of Object.entries(spotAround(target))) spot.style.setProperty(side, `${length}px`);
  }
  const { left, top } = cardPlace(cardSize(), target, windowSize());
  Object.assign(card.style, { left: `${left}px`, top: `${top}px` });
}

function currentStep(): Step {
  const { step } = quickStartState();
  return STEPS[Math.max(0, Math.min(step || 0, STEPS.length - 1))] as Step;
}

function renderCard(): void {
  clearInterval(polling);
  clearTimeout(advancing);
  const area = $('canvas-wrap');
  if (!area || !ownProject()) return;
  if (!root?.isConnected) {
    root = document.createElement('div');
    Object.assign(root, { id: 'vd-quickstart', ariaLive: 'polite' });
    for (const type of ['pointerdown', 'mousedown', 'click', 'dblclick', 'wheel', 'contextmenu']) {
      root.addEventListener(type, (event) => event.stopPropagation());
    }
    area.append(root);
    letGo = openLayer({ element: root, kind: 'panel', close: putOff });
  }
  isStepComplete = false;
  draw();
  polling = setInterval(look, LOOK);
}

function draw(): void {
  if (!root) return;
  const isOver = quickStartState().status === 'done';
  render(
    html`
      <div class="qs-spot" aria-hidden="true"></div>
      <section class=${`qs-card${isStepComplete ? ' qs-step-complete' : ''}`} role="dialog" aria-labelledby="qs-title">
        <button class="icon-button qs-close" type="button" aria-label="关闭" title="关闭" @click=${finish}>${icon('close', 15)}</button>
        ${isOver ? lastWords() : stepWords(currentStep())}
      </section>
    `,
    root,
  );
  placeCard();
}

function stepWords(step: Step): TemplateResult {
  const place = STEPS.indexOf(step);
  const segment = (each: Step, at: number) => {
    const [state, label] = at < place ? ['done', '已完成'] : at === place ? ['current', '当前步骤'] : ['', '未开始'];
    return html`<i class=${state} role="img" aria-label=${`${each.title}：${label}`}></i>`;
  };
  const news = isStepComplete ? undefined : step.news?.();
  const hint = isStepComplete ? '这一步完成了，继续下一步。' : notice || news?.words || step.hint;
  const isWarning = !!notice || (news && !news.isGoingOn);
  const pictures = step.pictures?.() ?? 1;
  const action = pictures > 1 ? `${step.action} · 共 ${pictures} 张` : step.action;
  return html`
    <div class="qs-progress">${STEPS.map(segment)}<span>${place + 1}/${STEPS.length}</span></div>
    <small>${step.eyebrow}</small>
    <h3 id="qs-title">${step.title}</h3>
    <p>${step.body}</p>
    <p class=${`qs-hint${isWarning && !isStepComplete ? ' warn' : ''}`}>${hint}</p>
    <footer>
      ${
        place > 0
          ? html`<button class="button quiet" type="button" @click=${previous}>上一步</button>`
          : html`<button class="button quiet" type="button" @click=${putOff}>稍后</button>`
      }
      <button class="button quiet" type="button" @click=${putOff}>退出引导</button>
      <button class="button primary" type="button" ?disabled=${news?.isGoingOn} @click=${primary}>
        ${isDoneBefore() ? '下一步' : action}
      </button>
    </footer>
  `;
}

function lastWords(): TemplateResult {
  return html`
    <b class="qs-check" aria-hidden="true">${icon('check', 18) ?? nothing}</b>
    <small>第一次出图完成</small>
    <h3 id="qs-title">已经走通完整流程</h3>
    <p>你已经完成“导入结构图 → 创建生成节点 → 生成结果”的流程。后续可以继续增加材质、光影、外景和多机位。</p>
    <footer>
      <button class="button quiet" type="button" @click=${putOff}>稍后再看</button>
      <button class="button primary" type="button" @click=${finish}>开始使用</button>
    </footer>
  `;
}

/** Closed for good. */
function finish(): void {
  saveState({ status: 'done', step: STEPS.length });
  remove();
}

function previous(): void {
  goTo(STEPS.indexOf(currentStep()) - 1, true);
}

/** The user has come back to a step, and all that it asks for is there. */
function isDoneBefore(): boolean {
  return isLookedAtAgain && currentStep().isDone?.() === true;
}

function primary(): void {
  const step = currentStep();
  if (isStepComplete) return;
  if (isDoneBefore()) {
    completeStep();
    return;
  }
  let refusal: string | undefined;
  try {
    refusal = step.act?.();
  } catch (failure) {
    refusal = failureText(failure) || '创建生成节点失败';
  }
  if (refusal) setNotice(refusal);
  else if (step.coming && !step.isDone?.()) waitForIt(step.coming);
  else completeStep();
}

/** The press has begun something. Once it is there, the step is done. */
function waitForIt(words: string): void {
  isLookedAtAgain = false;
  setNotice(words);
}

function completeStep(): void {
  clearInterval(polling);
  clearTimeout(advancing);
  isStepComplete = true;
  showNode(STEPS[STEPS.indexOf(currentStep()) + 1]);
  draw();
  advancing = setTimeout(() => goTo(STEPS.indexOf(currentStep()) + 1), ADVANCE);
}

function goTo(step: number, isAgain = false): void {
  notice = '';
  isLookedAtAgain = isAgain;
  shownId = undefined;
  saveState({ status: step < STEPS.length ? 'active' : 'done', step });
  renderCard();
  showNode(currentStep());
}

/** Brings what a step speaks of into view, with room for the card on its right. */
function showNode(step: Step | undefined): void {
  const node = step?.node?.();
  if (!node || node.vdId === shownId || isCovered()) return;
  shownId = node.vdId;
  const target = targetRect(step as Step);
  const isBeside = target && cardPlace(cardSize(), target, windowSize()).left >= target.right;
  if (!isBeside || !isWithin(seenRect(node), seenWorld())) fitToNodes([node], CARD_ROOM);
  placeCard();
}

function cardSize(): Size {
  const card = root?.querySelector<HTMLElement>('.qs-card');
  return { width: card?.offsetWidth || 340, height: card?.offsetHeight || 220 };
}

const windowSize = (): Size => ({ width: innerWidth, height: innerHeight });

/** Something fills the window. The card is not seen then, and waits. */
function isCovered(): boolean {
  return document.documentElement.classList.contains('covered');
}

function look(): void {
  if (!ownProject()) remove();
  if (!root || isCovered() || canvasPhase().is !== 'open') return;
  if (quickStartState().status === 'done') {
    placeCard();
    return;
  }
  const step = STEPS.indexOf(currentStep());
  const possible = STEPS.findLastIndex((each, place) => place <= step && each.isPossible?.() !== false);
  if (possible < step) goTo(possible);
  else if (!isLookedAtAgain && currentStep().isDone?.()) completeStep();
  else {
    showNode(currentStep());
    draw();
  }
}

function setNotice(words: string): void {
  notice = words;
  draw();
  clearTimeout(noticed);
  noticed = setTimeout(() => {
    notice = '';
    draw();
  }, NOTICE);
}

/** Null for what cannot be seen. */
function targetRect(step: Step): DOMRect | null {
  const target = step.target();
  const rect = target instanceof Element ? target.getBoundingClientRect() : target;
  return rect?.width && rect.height ? rect : null;
}

function remove(): void {
  for (const timer of [polling, advancing, noticed, showing]) clearTimeout(timer);
  notice = '';
  shownId = undefined;
  root?.remove();
  root = undefined;
  letGo();
  letGo = () => {};
}
