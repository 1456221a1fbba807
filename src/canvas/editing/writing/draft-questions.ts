import { askWhich } from '../../../shell/dialogs';

/** Whether to keep what has been written, as its editor is about to close. */
export function askToKeep(gone: AbortSignal): Promise<'stay' | 'drop' | 'save' | null> {
  return askWhich({
    title: '保存这次编辑？',
    message: '修改还没有写入节点，不保存就会丢失。',
    answers: [
      { answer: 'stay', label: '继续编辑' },
      { answer: 'drop', label: '不保存', isDanger: true },
      { answer: 'save', label: '保存' },
    ],
    otherwise: 'stay',
    gone,
  });
}

/** Whether to go on with what an earlier session has left. */
export function askToGoOn(gone: AbortSignal): Promise<'drop' | 'go on' | null> {
  return askWhich({
    title: '继续上次的编辑？',
    message: '上次的修改没有写入节点，已为你保留。放弃后无法找回。',
    answers: [
      { answer: 'drop', label: '放弃修改', isDanger: true },
      { answer: 'go on', label: '继续编辑' },
    ],
    gone,
  });
}
