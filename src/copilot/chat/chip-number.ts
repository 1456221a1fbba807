/** The number of a picture in the conversation, as its chip shows it and as models are to name it. */
export function chipNumber(index: number): string {
  return String(index + 1).padStart(2, '0');
}
