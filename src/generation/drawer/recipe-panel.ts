/*
 * Draws the recipe panel into `gen-scroll` from the open project, the selection and the live
 * recipe, starting over from these at each call. Without a selected image it gives hints; with one
 * it first settles the recipe and then builds the editor and the generate button from it. Both are
 * handed a way to draw the panel again, so a changed recipe is settled again before it is shown.
 */
import './recipe-panel.css';
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { isImageNode } from '../../canvas/kinds/image/image-node';
import { importFromDialog } from '../../canvas/kinds/image/import/import';
import { canvasNodes } from '../../canvas/stage/node-list';
import { projectScope } from '../../canvas/stage/project-scope';
import { say } from '../../canvas/stage/say';
import { selection } from '../../canvas/stage/selection';
import { failureText } from '../../contract/plain';
import { isErrorNode } from '../../orders/failed/error-node';
import { $ } from '../../shell/page-elements';
import { editedRecipe } from '../recipes/current-recipe';
import { generateButton } from './generate-button';
import { recipeEditor } from './recipe-editor';
import { spaceBlock } from './rooms/space-block';
import { settleRecipe } from './settle-recipe';

/** Shows the live recipe for the images that are selected, and keeps it within what its engine can do. */
export function renderGenPanel(): void {
  const place = $('gen-scroll');
  if (!place) return;
  try {
    // `content()` runs before lit-html touches the page, so when it throws, the panel keeps what
    // it showed last.
    render(content(), place);
  } catch (failure) {
    console.error('[recipe] the panel cannot be drawn', failure);
    say(`面板渲染失败：${failureText(failure)}`, true);
  }
}

function content(): TemplateResult {
  if (!projectScope()) return html`<p class="list-hint">打开项目后，选中一张图即可开始配方生成</p>`;
  const selected = selection();
  const images = selected.filter(isImageNode);
  const failed = selected.filter(isErrorNode).length;
  // Failed cards count only where no image is selected: an image and a failed card together give
  // the editor.
  if (!images.length) return failed ? failedHint(failed) : html`${spaceBlock(selected)}${firstSteps()}`;
  const recipe = editedRecipe();
  // This has to come before the template, because settling can change the very recipe that the
  // editor and the button show.
  const offers = settleRecipe(recipe);
  const change = (make: () => void) => {
    make();
    renderGenPanel();
  };
  return html`
    ${spaceBlock(images)} ${recipeEditor({ recipe, images, offers, change })}
    <footer>${generateButton(images, recipe, renderGenPanel)}</footer>
  `;
}

function failedHint(count: number): TemplateResult {
  return html`
    <p class="list-hint">
      已选中 ${count} 个失败占位框<br />按 <b>Delete</b> 可清除；调整引擎或模型后，再选中原图重新生成。
    </p>
  `;
}

function firstSteps(): TemplateResult {
  return html`
    <section class="first-steps">
      <h3>三步出方案</h3>
      <p>1. 把空间参考图拖入画布</p>
      <p>2. 选中图（可框选多张同时生成）</p>
      <p>3. 点「生成」，结果落回原图旁</p>
      ${canvasNodes().some(isImageNode) ? nothing : firstImport()}
    </section>
  `;
}

function firstImport(): TemplateResult {
  return html`<button class="button" type="button" @click=${importFromDialog}>＋ 先导入第一张空间参考图</button>`;
}
