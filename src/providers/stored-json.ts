import { parseJSON } from '../contract/plain';
/** What the window has stored under a key; null when there is nothing, or nothing that can be read. */
export function readStoredJSON(key: string): unknown {
  return parseJSON(localStorage.getItem(key));
}
