import { watchScriptErrors } from '../shell/script-errors';

watchScriptErrors();
