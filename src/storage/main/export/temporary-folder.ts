import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { failureText } from '../../../contract/plain';

/** Makes a folder of its own for what comes part by part. */
export function newTemporaryFolder(): Promise<string> {
  return mkdtemp(join(tmpdir(), 'virda-export-'));
}

/** A virus scanner may hold it, which takes nothing from what has been exported. */
export async function removeTemporaryFolder(folder: string): Promise<void> {
  await rm(folder, { recursive: true, force: true, maxRetries: 3 }).catch((failure) =>
    console.warn(`[export] ${folder} stays: ${failureText(failure)}`),
  );
}
