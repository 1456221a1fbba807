/** Tells the user of new versions, and brings them. */
export function startUpdates(): void {}
