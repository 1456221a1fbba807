import { registerEngineUsage } from '../providers/settings/engine-choice';
import { modelUsage } from './cards/model-usage';
import { startCards } from './cards/start-cards';
import { startEditing } from './editing/start-editing';
import { startGroups } from './kinds/groups/start-groups';
import { startImages } from './kinds/image/start-images';
import { startNotes } from './kinds/note/start-notes';
import { publishKinds } from './kinds/window-objects';

/** Makes the canvas know its kinds of nodes, and lets the user put pictures there and handle them. */
export function startNodes(): void {
  startCards();
  startEditing();
  startImages();
  startNotes();
  startGroups();
  registerEngineUsage(() => modelUsage().map(({ engineId }) => engineId));
  publishKinds();
}
