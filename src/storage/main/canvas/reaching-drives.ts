import { driveOf } from '../../../desktop/main/drives';
import { projectFilePath } from '../projects/project-file';
import { inFileThread } from './file-threads';

const JUST_NOW = 250;

/** When each drive answered last. */
const answers = new Map<string, number>();
const questions = new Map<string, Promise<void>>();

/**
 * Waits until the drive of a project answers. It is asked in a thread of its own: a silent one would keep each of the few
 * threads that it was given, and nothing could be read or written on any other drive.
 */
export function driveAnswers(projectPath: string): Promise<void> {
  const drive = driveOf(projectPath);
  if (performance.now() - (answers.get(drive) ?? Number.NEGATIVE_INFINITY) < JUST_NOW) return Promise.resolve();
  const question = questions.get(drive) ?? ask(projectPath, drive);
  questions.set(drive, question);
  return question;
}

async function ask(projectPath: string, drive: string): Promise<void> {
  await inFileThread('reach', projectFilePath(projectPath));
  answers.set(drive, performance.now());
  questions.delete(drive);
}
