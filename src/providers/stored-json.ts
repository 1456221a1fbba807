/** What the window has stored under a key; null when there is nothing, or nothing that can be read. */
export function readStoredJSON(key: string): unknown {
  try {
    return JSON.parse(localStorage.getItem(key) ?? 'null');
  } catch {
    return null;
  }
}
