/*
 * Puts the planting editor on the page and ties it to the draft keeping. `editPlanting` holds the
 * state and calls `draw` when there is something new to see; `draw` then renders shell, stage and
 * picker from that state.
 */
import './planting-editor.css';
import { render } from 'lit-html';
import { keepDraft } from '../../../canvas/editing/writing/drafts';
import type { CanvasNode } from '../../../canvas/stage/canvas-node';
import { makeEditor } from '../../../tools/workbench/editor-shell';
import { isSoftPlantNode } from '../soft-plant-node';
import { editorBody, editorFooter } from './editor-view';
import { editPlanting } from './planting-editing';
import { productPicker } from './product-picker';
import { settingsRow } from './settings-row';

const ABOUT =
  '指定商品，按件落进空间。每件单独生成一次，前一件的结果会作为下一件的底图；有落位框时只改框内，没有框时整张重绘。';

/** Lets the user say which products stand where in a space, and have them placed. */
export function openSoftPlantEditor(card: CanvasNode): void {
  if (!isSoftPlantNode(card)) return;
  keepDraft(card, ({ changed, save, leave }) => {
    // `draw` is handed over before `picker` and `shell` exist. That works because the first
    // picture is drawn after a wait, when both are there.
    const { editing, end, ...draft } = editPlanting(card, { draw, changed });
    const picker = productPicker(editing);
    const shell = makeEditor({
      title: '软装植入',
      source: ABOUT,
      tools: () => settingsRow(editing),
      footer: () => editorFooter(editing, save),
      leave,
      closed: end,
    });
    shell.mask.id = 'softplant-mask';
    shell.mask.querySelector('.dialog-close')?.setAttribute('id', 'sp-close');
    shell.mask.append(picker.element);
    // The stage is empty until this first call.
    draw();

    function draw(): void {
      shell.update();
      render(editorBody(editing, picker.open), shell.stage);
      picker.update();
    }

    // Closing goes through the shell, which has `end` as its `closed`.
    return { ...draft, close: shell.close };
  });
}
