/** What the main process does for the library: its files outside of projects. */
export function registerLibraryRequests(): void {}
