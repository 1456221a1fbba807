import { turnsByKey } from '../../../contract/turns';
import { request } from '../../../desktop/seam';
import { say } from '../../stage/say';

/** Where what is being edited for a node lies until the node has it: beside the canvas, in the node's own project. */
interface DraftFile {
  /** Null when there is none; undefined while that cannot be known, as when the drive is away. */
  read(): Promise<string | null | undefined>;
  /** Null takes it away. */
  write(text: string | null): Promise<void>;
}

/** A file is read and written in the order of asking. */
const { inTurn } = turnsByKey();

export function draftFile(projectPath: string, nodeId: string): DraftFile {
  const key = `${projectPath}\n${nodeId}`;
  let isTold = false;
  const warn = (failure: unknown) => {
    console.warn('[drafts] what is being edited cannot be kept on the disk', failure);
    if (!isTold) say('正在编辑的内容暂时无法写入磁盘，请及时保存', true);
    isTold = true;
  };
  return {
    read: () =>
      inTurn(key, () => request('draft:read', { projectPath, nodeId })).catch((failure) => {
        warn(failure);
        return undefined;
      }),
    async write(text) {
      await inTurn(key, () => request('draft:write', { projectPath, nodeId, text })).catch(warn);
    },
  };
}
