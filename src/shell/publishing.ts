declare global {
  /** What tools outside the house's own code find on the window. Each subsystem declares and publishes its own. */
  interface WindowObjects {
    VDCanvas: CanvasMembers;
    REZozuza: WorkbenchMembers;
  }
}

const canvasMembers = {};
const workbenchMembers = {};
const objects = { VDCanvas: canvasMembers, REZozuza: workbenchMembers };

export function publish(own: Partial<WindowObjects>): void {
  Object.assign(objects, own);
}

/** Adds members to `VDCanvas`, by which tools reach the canvas. */
export function publishOnCanvas(own: Partial<CanvasMembers>): void {
  Object.assign(canvasMembers, own);
}

/** Adds members to `REZozuza`, by which tools open the workbench. */
export function publishOnWorkbench(own: Partial<WorkbenchMembers>): void {
  Object.assign(workbenchMembers, own);
}

/** Puts on the window what has been published so far. */
export function showPublished(): void {
  Object.assign(window, objects);
}
