/** Above so many rows, only those are made that can be seen. */
export const LIST_VIRTUAL_THRESHOLD = 80;
export const LIST_ROW_H = 50;

/** Rows beyond each edge of what is seen: the next scroll, and the Tab key, find them there. */
const ROWS_AROUND = 6;
/** Of a list that is not laid out. */
const USUAL_HEIGHT = 600;

/** The rows to be made of `count`, for a list that scrolls in `box`. */
export function rowsToMake(box: HTMLElement, count: number): { first: number; end: number } {
  if (count <= LIST_VIRTUAL_THRESHOLD) return { first: 0, end: count };
  const height = box.clientHeight || USUAL_HEIGHT;
  // A list that has just become shorter is still scrolled to where its end was.
  const top = Math.min(box.scrollTop, count * LIST_ROW_H - height);
  return {
    first: Math.max(0, Math.floor(top / LIST_ROW_H) - ROWS_AROUND),
    end: Math.min(count, Math.ceil((top + height) / LIST_ROW_H) + ROWS_AROUND),
  };
}
