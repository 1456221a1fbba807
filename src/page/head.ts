import { watchScriptErrors } from '../shell/script-errors';

watchScriptErrors();

// The platform tells the main process where an uncaught error was thrown, but not what led there.
addEventListener('error', ({ error }) => tellStack(error));
addEventListener('unhandledrejection', ({ reason }) => tellStack(reason));

function tellStack(failure: unknown): void {
  if (failure instanceof Error && failure.stack?.includes('\n    at ')) console.error(failure.stack);
}
