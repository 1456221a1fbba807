/*
 * Registers two requests that read the conversations' text from one file in the user data folder
 * and write it back whole, without parsing it.
 */
import { z } from 'zod';
import { readText, userDataPath, writeWhole } from '../../desktop/main/files';
import { handle, nothing, receive } from '../../desktop/main/seam';

/** Keeps what was said to the assistant. */
export function registerCopilotRequests(): void {
  handle('conversations:kept', nothing, () => readText(conversationsPath()));
  receive('conversations:keep', z.string(), (text) => writeWhole(conversationsPath(), text));
}

function conversationsPath(): string {
  return userDataPath('conversations.json');
}
