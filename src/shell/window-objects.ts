/*
 * Offers shell functions on the window and the canvas object, for code that reaches them there
 * instead of importing them.
 */
import { logBoot } from './boot-log';
import { setCanvasDrawer } from './chrome/drawers';
import { runtimeHud } from './diagnostics/runtime-hud';
import { decorateMenu, hydrateStatic, svg } from './icons';
import { publish, publishOnCanvas } from './publishing';
import { runtimeStats } from './runtime-stats';
import { currentTheme, setTheme } from './theme';

const OBJECTS = {
  VDIcon: { svg, hydrateStatic, decorateMenu },
  VDRuntimeDiagnostics: runtimeHud,
  VD_setCanvasDrawer: setCanvasDrawer,
  __logBoot: logBoot,
};

/**
 * Setting the current theme again is not idle: it tells every follower, which makes them redraw.
 */
const CANVAS_MEMBERS = {
  getRuntimeStats: runtimeStats,
  /** Draws everything in the colours of the theme once more. */
  themeChanged: () => setTheme(currentTheme()),
};

/**
 * The types are taken from the constants, so a new member is declared as soon as it is added.
 */
declare global {
  interface WindowObjects extends Readonly<typeof OBJECTS> {}
  interface CanvasMembers extends Readonly<typeof CANVAS_MEMBERS> {}
}

export function publishShell(): void {
  publish(OBJECTS);
  publishOnCanvas(CANVAS_MEMBERS);
}
