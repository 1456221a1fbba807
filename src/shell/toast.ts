/** Shows a message, as typed, in the toast area for `life` milliseconds. */
export function toast(message: string, isError = false, life = 3200): void {
  const area = document.getElementById('toasts');
  if (!area) return;
  const element = document.createElement('div');
  element.className = isError ? 'toast err' : 'toast';
  element.textContent = message;
  // Of a message that comes again and again, as for twenty undone steps, only the last is seen.
  if (area.lastElementChild?.textContent === message) area.lastElementChild.classList.add('repeated');
  area.append(element);
  setTimeout(() => element.remove(), life);
}

/** The answer of a control whose feature is still to come. */
export function toastSoon(): void {
  toast('将在后续里程碑解锁');
}
