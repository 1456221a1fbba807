import { $ } from '../../../shell/page-elements';
import { followMutations } from '../../stage/after-mutation';
import { followSelection, selection } from '../../stage/selection';
import { transformer } from '../../stage/stage';
import { followLearnedSizes } from '../../stage/textures/applying';
import { visualNodeRect } from '../../stage/view/boxes';
import { compactSelectionLabel, describeNode, description } from './descriptions';
import { selectedComparePair } from './selected-media';

/** Answers what it has to say of what is selected, if anything. */
type Status = () => string | undefined;

/** The status bar's tip describes so many nodes. */
const MOST_DESCRIBED = 20;

const statuses: Status[] = [];

/** Says something else than usual of the selection in the status bar. Of several, the one that is registered last is heard. */
export function registerSelectionStatus(status: Status): void {
  statuses.push(status);
}

export function startStatusLine(): void {
  followSelection(updateSelectionInfo);
  followMutations('overlays', updateSelectionInfo);
  followLearnedSizes(updateSelectionInfo);
  transformer().on('transform transformend', updateSelectionInfo);
  registerSelectionStatus(describeScaling);
}

/** The selection is the same, but what is to be said of it has changed. */
export function updateSelectionInfo(): void {
  const field = $('st-sel');
  if (!field) return;
  const said = statuses.toReversed().map((status) => status());
  const usual = describeSelection();
  field.textContent = said.find(Boolean) ?? usual.text;
  field.title = usual.tip;
}

function describeSelection(): { text: string; tip: string } {
  const selected = selection();
  const pair = selectedComparePair();
  if (pair) {
    const [reference, generated] = pair;
    const tip = `第 1 张参考：${describeNode(reference, true)}\n第 2 张生成：${describeNode(generated, true)}\n可用「⇄ 交换」调整顺序，再点「对比」生成对比节点`;
    return { text: `参考 ↔ 生成 · ${pair.map(compactSelectionLabel).join(' / ')}`, tip };
  }
  const [first] = selected;
  if (!first) return { text: '就绪', tip: '' };
  const lines = selected.slice(0, MOST_DESCRIBED).map((node) => describeNode(node, true));
  const tip = [...lines, ...(selected.length > MOST_DESCRIBED ? ['…'] : [])].join('\n');
  const label = compactSelectionLabel(first);
  if (selected.length > 1) return { text: `已选 ${selected.length} 项 · ${label}`, tip };
  return { text: description(first).status ?? label, tip };
}

function describeScaling(): string | undefined {
  const [first] = selection();
  if (!first || !transformer().isTransforming()) return undefined;
  const { width, height } = visualNodeRect(first);
  return `旋转 ${Math.round(first.rotation())}° · ${Math.round(width)}×${Math.round(height)}`;
}
