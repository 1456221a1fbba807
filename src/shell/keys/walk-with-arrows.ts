/**
 * Lets the arrow keys, Home and End walk over the buttons of a toolbar or a menu, as one ring. Tab stops only at the
 * button that had the focus last, so that it is one step from here to whatever follows. `selector` names them where
 * they are no buttons.
 */
export function walkWithArrows(container: HTMLElement, selector = 'button'): void {
  const buttons = () => [...container.querySelectorAll<HTMLElement>(selector)];
  container.addEventListener('focusin', ({ target }) => {
    if (target === container) return;
    for (const button of buttons()) button.tabIndex = button === target ? 0 : -1;
  });
  container.addEventListener('keydown', (event) => {
    const ring = buttons();
    const here = ring.findIndex((button) => button.matches(':focus'));
    const next = nextPlace(event.key, here);
    if (next === null || !ring.length) return;
    // The canvas knows these keys, too.
    event.preventDefault();
    ring.at(next % ring.length)?.focus();
  });
}

/** Counted from the end when negative. */
function nextPlace(key: string, here: number): number | null {
  switch (key) {
    case 'ArrowDown':
    case 'ArrowRight':
      return here + 1;
    case 'ArrowUp':
    case 'ArrowLeft':
      return Math.max(here, 0) - 1;
    case 'Home':
      return 0;
    case 'End':
      return -1;
    default:
      return null;
  }
}
