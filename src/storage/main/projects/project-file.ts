import { basename, join } from 'node:path';
import { isRecord } from '../../../contract/plain';
import { isMissing, patiently } from '../../../desktop/main/disk-troubles';
import { exists, replaceFile } from '../../../desktop/main/durable-files';
import { readForeignJSON } from '../../../desktop/main/foreign-json';

/** The file that makes a folder a project. Fields of other versions are kept as found. */
export interface ProjectFile {
  id: string;
  [field: string]: unknown;
}

/** The file that tells a backup from the project that it was made of: both have the same id. */
export const BACKUP_INFO = 'backup-info.json';

export function projectFilePath(projectPath: string): string {
  return join(projectPath, 'project.vd');
}

/** The content of a project file; null when it is missing, cannot be read or names no project. */
export function readProjectFile(path: string): Promise<ProjectFile | null> {
  return findProjectFile(path).catch(() => null);
}

/**
 * The content of a project file; null when it is missing or names no project. Fails for a file that only cannot be read
 * now, as in the cloud without a connection.
 */
export async function findProjectFile(path: string): Promise<ProjectFile | null> {
  try {
    // Without the mark that some editors put before a text.
    const content: unknown = JSON.parse(new TextDecoder().decode(await patiently(() => readForeignJSON(path))));
    return isProjectFile(content) ? content : null;
  } catch (failure) {
    if (isMissing(failure) || failure instanceof SyntaxError) return null;
    throw failure;
  }
}

/** What a project is called: like its folder where its file does not say. */
export function projectName({ name }: ProjectFile, folder: string): string {
  return typeof name === 'string' && name ? name : basename(folder);
}

/** The id of the project in a folder; empty without a readable project file. */
export async function projectIdIn(folder: string): Promise<string> {
  return (await readProjectFile(projectFilePath(folder)))?.id ?? '';
}

/** Whether a folder is a backup. */
export function isBackup(folder: string): Promise<boolean> {
  return exists(join(folder, BACKUP_INFO));
}

/** Puts a new project file in the place of the folder's old one, in one step. */
export function writeProjectFile(projectPath: string, content: ProjectFile): Promise<void> {
  return replaceFile(projectFilePath(projectPath), projectFileText(content));
}

/** Without the path that earlier versions wrote: whoever gets the folder need not know where its sender keeps it. */
export function projectFileText({ path, ...content }: ProjectFile): string {
  return JSON.stringify(content, null, 2);
}

function isProjectFile(content: unknown): content is ProjectFile {
  return isRecord(content) && typeof content.id === 'string' && content.id !== '';
}
