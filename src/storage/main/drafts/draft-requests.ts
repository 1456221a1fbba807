import { createHash, randomUUID } from 'node:crypto';
import { access, rm } from 'node:fs/promises';
import { dirname } from 'node:path';
import { z } from 'zod';
import { inBackground } from '../../../desktop/main/background';
import { isMissing, patiently } from '../../../desktop/main/disk-troubles';
import { makeFolder, moveFile, replaceFile } from '../../../desktop/main/durable-files';
import { changeJSON, userDataPath } from '../../../desktop/main/files';
import { readForeignJSON } from '../../../desktop/main/foreign-json';
import { placeIn } from '../../../desktop/main/links';
import { handle } from '../../../desktop/main/seam';
import { projectFolder } from '../projects/known-folders';

const target = { projectPath: projectFolder, nodeId: z.string() };

/** What is written in large editors lies in files of its own: the canvas is saved often, and would carry all of it. */
export function registerDraftRequests(): void {
  handle('draft:read', z.object(target), async ({ projectPath, nodeId }) => {
    const path = await draftPath(projectPath, nodeId);
    const draft = (await readDraft(path)) ?? (await takeEarlier(await pathFor(projectPath, nodeId), path));
    // On a drive that is away, nothing is there. That does not mean that there is no draft.
    if (draft === null) await access(projectPath);
    return draft;
  });
  handle('draft:write', z.object({ ...target, text: z.string().nullable() }), ({ projectPath, nodeId, text }) =>
    inBackground(projectPath, async () => writeDraft(await draftPath(projectPath, nodeId), text)),
  );
}

async function readDraft(path: string): Promise<string | null> {
  try {
    return (await patiently(() => readForeignJSON(path))).toString();
  } catch (failure) {
    if (isMissing(failure) || failure instanceof SyntaxError) return null;
    throw failure;
  }
}

/** Earlier versions have kept drafts in one place for all computers: whoever asks first goes on with them. */
async function takeEarlier(earlier: string, path: string): Promise<string | null> {
  try {
    await moveFile(earlier, path);
  } catch (failure) {
    if (isMissing(failure)) return null;
    throw failure;
  }
  return readDraft(path);
}

async function writeDraft(path: string, text: string | null): Promise<true> {
  if (text === null) {
    await patiently(() => rm(path, { force: true }));
  } else {
    await makeFolder(dirname(path));
    await replaceFile(path, text);
  }
  return true;
}

/**
 * An id can hold anything, and differ from another one by capitals only. Whoever else works in the project, on another
 * computer, has drafts of their own.
 */
async function draftPath(projectPath: string, nodeId: string): Promise<string> {
  return pathFor(projectPath, `${await thisComputer()} ${nodeId}`);
}

function pathFor(projectPath: string, owner: string): Promise<string> {
  const name = createHash('sha256').update(owner).digest('hex').slice(0, 32);
  return placeIn(projectPath, 'Config', 'drafts', `${name}.json`);
}

/** A name that no other computer has, made when it is needed first. */
async function thisComputer(): Promise<string> {
  let name = '';
  const isName = (known: unknown): known is string => typeof known === 'string' && known !== '';
  await changeJSON(userDataPath('computer.json'), isName, (known) => {
    name = known ?? randomUUID();
    return known ? undefined : name;
  });
  return name;
}
