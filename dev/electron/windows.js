/** The open windows of the application. @type {Set<{ close(): void, destroy(): void, emit(event: string, details: object): boolean }>} */
export const openWindows = new Set();
