declare global {
  /** What tools outside the house's own code find on the window. Each subsystem declares and publishes its own. */
  interface WindowObjects {
    VDCanvas: CanvasMembers;
  }
}

const canvasMembers = {};
const objects = { VDCanvas: canvasMembers };

export function publish(own: Partial<WindowObjects>): void {
  Object.assign(objects, own);
}

/** Adds members to `VDCanvas`, by which tools reach the canvas. */
export function publishOnCanvas(own: Partial<CanvasMembers>): void {
  Object.assign(canvasMembers, own);
}

/** Puts on the window what has been published so far. */
export function showPublished(): void {
  Object.assign(window, objects);
}
