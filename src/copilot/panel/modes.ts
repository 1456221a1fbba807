import { remember, remembered } from '../../shell/remember';

const KEY = 'vd_copilot_mode';

export type CopilotMode = 'chat' | 'confirm' | 'auto';

export const COPILOT_MODE_LABELS: Record<CopilotMode, string> = {
  chat: '只聊不改',
  confirm: '规划并确认',
  auto: '自动规划执行',
};

/** What becomes of a plan: it is only spoken of, shown, or shown and carried out at once. */
export function copilotMode(): CopilotMode {
  const stored = remembered(KEY);
  return stored === 'chat' || stored === 'auto' ? stored : 'confirm';
}

export function setCopilotMode(mode: CopilotMode): void {
  remember(KEY, mode);
}
