/** The open windows of the application. @type {Set<{ close(): void, destroy(): void }>} */
export const openWindows = new Set();
