/** Writes the status bar's save field; `detail` is its tooltip. */
export function saveStatusText(text: string, detail = text): void {
  const field = document.getElementById('st-save');
  if (!field) return;
  field.textContent = text;
  field.title = detail;
}
