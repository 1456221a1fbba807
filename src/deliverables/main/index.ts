/** What the main process does for books and furnishing: pages of shops, and pictures from there. */
export function registerDeliverableRequests(): void {}
