import { changeFields } from '../../canvas/editing/history/fields';
import { askCanvasText } from '../../canvas/editing/writing/ask-canvas-text';
import { placeCtx } from '../../canvas/stage/menu/menu';
import { nodeById } from '../../canvas/stage/node-list';
import { say } from '../../canvas/stage/say';
import { wrap } from '../../canvas/stage/stage';
import type { Point } from '../../canvas/stage/view/view';
import { isMarkNode, leftOn, type MarkedCamera, type MarkNode, shownCamera, withCameras } from './cameras';
import { MARK_PROMPT_PRESETS, type MarkPrompt, markPromptInstruction, NO_PROMPT, presetPrompt } from './requests';

/** Whether something is asked for on all pictures, or on the one that the card shows. */
type Target = 'shared' | 'local';

/** The mark tool, and the picture that it showed when the user was asked: what he answers is meant for that. */
interface Asked {
  id: string;
  on: string;
  target: Target;
}

const WORDS = {
  shared: {
    name: '共用',
    own: '共用：自定义要求…',
    clear: '清空共用要求',
    title: '共用修改要求',
    placeholder: '例如：整体只替换标记区域材质，其他位置保持不变',
  },
  local: {
    name: '本机位',
    own: '本机位：自定义补充…',
    clear: '清空本机位补充',
    title: '本机位额外要求',
    placeholder: '例如：这个机位保留原有窗帘，仅替换沙发',
  },
} as const;

/** Asks what is to be changed where the marks are, in a menu that opens at a point of the card. */
export function showMarkPromptMenu(mark: MarkNode, at: Point, target: Target): void {
  const camera = shownCamera(mark);
  if (!camera) return;
  const words = WORDS[target];
  const asked: Asked = { id: mark.vdId, on: camera.sourceId, target };
  const isIndependent = camera.scope === 'independent';
  const { left, top } = wrap().getBoundingClientRect();
  const { x, y } = mark.getAbsoluteTransform().point(at);
  placeCtx(left + x, top + y, [
    ...MARK_PROMPT_PRESETS.map(({ id, label }) => ({
      id: `preset-${id}`,
      label: `${words.name}：${label}`,
      run: () => changeMarkPrompt(asked, presetPrompt(id)),
    })),
    'line',
    {
      id: 'custom',
      label: words.own,
      run: () => askForWords(asked, target === 'shared' ? mark.vdMarkSharedPrompt : camera.own),
    },
    { id: 'none', label: words.clear, run: () => changeMarkPrompt(asked, NO_PROMPT) },
    ...(target === 'local'
      ? [
          'line' as const,
          {
            id: 'scope',
            label: isIndependent ? '恢复使用共用要求' : '本机位设为独立',
            run: () =>
              changeCamera(asked, (now) => ({ ...now, scope: isIndependent ? joined(now.own) : 'independent' })),
          },
        ]
      : []),
  ]);
}

/** Sets what is to be changed, as one undo step. */
function changeMarkPrompt(asked: Asked, prompt: MarkPrompt): void {
  if (asked.target === 'shared') {
    const mark = cardOf(asked);
    if (mark) changeFields<MarkNode>(mark, { vdMarkSharedPrompt: prompt });
    return;
  }
  changeCamera(asked, (camera) => {
    const staysAlone = camera.scope === 'independent' && prompt.mode !== 'none';
    return { ...camera, own: prompt, scope: staysAlone ? 'independent' : joined(prompt) };
  });
}

async function askForWords(asked: Asked, present: MarkPrompt): Promise<void> {
  const { title, placeholder } = WORDS[asked.target];
  const prompt = await askCanvasText(title, markPromptInstruction(present), placeholder);
  if (prompt) changeMarkPrompt(asked, { mode: 'custom', presetId: '', prompt });
}

function joined({ mode }: MarkPrompt): MarkedCamera['scope'] {
  return mode === 'none' ? 'shared' : 'shared_plus_local';
}

/** The card can have left the canvas since it was asked: the user is told that nothing has come of his request. */
function cardOf({ id }: Asked): MarkNode | undefined {
  const mark = nodeById(id);
  if (isMarkNode(mark)) return mark;
  say('标记卡已不在画布上，这条要求没有写入', true);
  return undefined;
}

function changeCamera(asked: Asked, change: (camera: MarkedCamera) => MarkedCamera): void {
  const [mark, { on }] = [cardOf(asked), asked];
  if (!mark) return;
  const fields = withCameras(mark, (camera) => (camera.sourceId === on ? change(camera) : camera), on);
  changeFields<MarkNode>(mark, fields, leftOn(mark, on));
}
