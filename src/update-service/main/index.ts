/** What the main process does for new versions: asking for them, bringing and starting them. */
export function registerUpdateRequests(): void {}
