/** For the keys of a button that costs money: one that is held down would press it again and again. */
export function onlyOnce(event: KeyboardEvent): void {
  if (event.repeat && event.key === 'Enter') event.preventDefault();
}
