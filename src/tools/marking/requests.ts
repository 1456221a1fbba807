import { text } from '../../canvas/cards/record-fields';
import { isRecord } from '../../contract/plain';

/** What is to be changed where the user has marked something. */
interface MarkPreset {
  id: string;
  label: string;
  prompt: string;
}

export const MARK_PROMPT_PRESETS: readonly MarkPreset[] = [
  {
    id: 'material',
    label: '替换材质',
    prompt: '仅修改标记区域内的材质与表面质感，保留原有几何、尺寸、位置、透视、相机角度和未标记区域。',
  },
  {
    id: 'furniture',
    label: '替换家具软装',
    prompt: '仅替换标记区域内的家具或软装，新的家具比例、朝向和落位必须符合原空间，未标记区域保持不变。',
  },
  {
    id: 'remove',
    label: '移除对象',
    prompt: '仅移除标记区域内的对象，并根据周围材质、透视和光影自然补齐背景，未标记区域保持不变。',
  },
  {
    id: 'background',
    label: '调整背景',
    prompt: '仅调整标记区域的背景内容，保持室内主体、结构、相机角度和未标记区域完全不变。',
  },
  {
    id: 'lighting',
    label: '调整光影',
    prompt: '仅调整标记区域相关的光影、明暗和反射关系，保持结构、家具位置、材质和相机角度不变。',
  },
];

const MODES = ['none', 'preset', 'custom'] as const;

/** A change that is asked for, in the user's words or by a preset. */
export interface MarkPrompt {
  mode: (typeof MODES)[number];
  /** Of the preset; empty otherwise. */
  presetId: string;
  prompt: string;
}

export const NO_PROMPT: MarkPrompt = { mode: 'none', presetId: '', prompt: '' };

/** How much of the user's own words stands on a button. */
const LABEL_LENGTH = 12;

/** What a record holds, where anything can stand. The fields of cameras have names of their own. */
export function normalizeMarkPrompt(value: unknown): MarkPrompt {
  if (!isRecord(value)) return NO_PROMPT;
  const presetId = text(value.presetId ?? value.promptPreset) ?? '';
  return {
    mode: MODES.find((mode) => mode === (value.mode ?? value.promptMode)) ?? 'none',
    presetId: presetOf(presetId) ? presetId : '',
    prompt: text(value.prompt) ?? '',
  };
}

export function presetPrompt(id: string): MarkPrompt {
  return { mode: 'preset', presetId: id, prompt: presetOf(id)?.prompt ?? '' };
}

export function markPromptInstruction({ mode, presetId, prompt }: MarkPrompt): string {
  if (mode === 'none') return '';
  return mode === 'preset' ? (presetOf(presetId)?.prompt ?? '') : prompt.trim();
}

export function markPromptShortLabel({ mode, presetId, prompt }: MarkPrompt): string {
  if (mode === 'none') return '无';
  if (mode === 'preset') return presetOf(presetId)?.label ?? '预设';
  const letters = [...prompt.trim()];
  return letters.length > LABEL_LENGTH ? `${letters.slice(0, LABEL_LENGTH).join('')}…` : letters.join('') || '自定义';
}

function presetOf(id: string): MarkPreset | undefined {
  return MARK_PROMPT_PRESETS.find((preset) => preset.id === id);
}
