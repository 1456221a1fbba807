import './dialogs.css';
import { html } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { followNodeWork } from '../../canvas/stage/node-work/node-work';
import { say } from '../../canvas/stage/say';
import { loadVisionConfig } from '../../providers/vision';
import { closeButton, openDialog } from '../../shell/dialogs';
import { guarded } from '../../shell/guarded';
import { type AnswerPlace, answerAt, typeAnswer } from './answer-places';
import { copyPrompt } from './copying';
import { answerOn, isAnswering } from './run-inline-chat';
import { NO_VISION_MODEL, pictureForQuestion } from './vision-question';

const ANALYST = '你是资深室内设计视觉分析师。';

const DESCRIBE =
  '请分析这张室内效果图，输出一段可直接用于生图的中文提示词。必须包含空间类型、风格、布局、主要材质、家具、色彩、光影、镜头视角，不要解释，不要 Markdown。';

/**
 * Shows the words that a picture could be asked for by. They are those of `holder`, a tool's card, or of the note beside the
 * picture; a model is asked only when there are none yet, and when the user wants others.
 */
export function openReversePrompt(source: CanvasNode, holder = source): void {
  const place: AnswerPlace = { tool: 'reverse', nodeId: holder.vdId };
  let answer = answerAt(place);
  /** What the user makes of it stands in its place at once, and outlasts the window. Nothing at all leaves the answer as it was. */
  let written = answer;
  let begun = answer;
  let failure = '';
  const target = loadVisionConfig();
  if (!target && !answer) {
    say(NO_VISION_MODEL, true);
    return;
  }

  const content = () => {
    const isBusy = isAnswering(holder);
    const state = failure && `分析失败：${failure}`;
    const write = ({ target }: Event) => {
      if (!(target instanceof HTMLTextAreaElement)) return;
      written = target.value;
      typeAnswer(place, written.trim() || begun);
      answer = answerAt(place);
    };
    return html`
      <header>
        <h2>反推提示词</h2>
        <p>${target?.label}</p>
        ${closeButton(close)}
      </header>
      <textarea
        class="field"
        aria-label="提示词"
        placeholder=${isBusy ? '正在分析图片…' : state}
        ?readonly=${isBusy}
        .value=${live(isBusy ? '' : written)}
        @input=${write}
      ></textarea>
      <footer>
        <p role="status">${(!isBusy && written && state) || '结果可直接用于文生图或作为改图提示词。'}</p>
        <button class="button" type="button" ?disabled=${isBusy} @click=${() => copyPrompt(written, '复制失败，请手动选择文本')}>复制</button>
        <button class="button primary" type="button" ?disabled=${isBusy} @click=${() => guarded(analyse)}>重新分析</button>
      </footer>
    `;
  };
  const dialog = openDialog({ width: 720, content: content(), onBackdrop: close, onEscape: close });
  dialog.element.id = 'reverse-prompt';
  dialog.element.classList.add('asking-dialog');
  const unfollow = followNodeWork(({ nodeId }) => {
    if (nodeId === holder.vdId) draw();
  });
  if (!answer && !isAnswering(holder)) void guarded(analyse);

  /** What the user has written stays until there is another answer. */
  function draw(): void {
    const now = answerAt(place);
    if (now !== answer) written = begun = now;
    answer = now;
    dialog.update(content());
  }

  async function analyse(): Promise<void> {
    failure = '';
    const question = { tool: place.tool, system: ANALYST, text: DESCRIBE, picture: pictureForQuestion(source) };
    const { ending, message } = await answerOn(holder, question);
    if (ending !== 'made') failure = message;
    draw();
  }

  /** What has begun goes on. */
  function close(): void {
    unfollow();
    dialog.close();
  }
}
