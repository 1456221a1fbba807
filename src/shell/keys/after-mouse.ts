/**
 * What is pressed or chosen with the mouse in this part of the page gives the keys back to the canvas. It would keep the focus
 * unseen: Space would press "generate" once more instead of panning, and letters would choose another model.
 */
export function letGoAfterMouse(part: HTMLElement): void {
  let isByMouse = false;
  const letGo = (control: unknown) => {
    if (isByMouse && control instanceof HTMLElement) control.blur();
  };
  const press = ({ target }: Event) => {
    isByMouse = true;
    const button = target instanceof Element && target.closest('button');
    // One that is let go elsewhere, as a port from which a line is drawn, gets no click.
    const release = (end: Event) => button && !end.composedPath().includes(button) && letGo(button);
    addEventListener('pointerup', release, { once: true });
  };
  part.addEventListener('pointerdown', press, { capture: true });
  // A list that the mouse has opened is the mouse's until it closes.
  part.addEventListener('keydown', ({ target }) => (isByMouse &&= target instanceof HTMLOptionElement), {
    capture: true,
  });
  // What the button shows can have been drawn anew by now.
  part.addEventListener('click', (event) =>
    letGo(event.composedPath().find((each) => each instanceof HTMLButtonElement)),
  );
  part.addEventListener('change', ({ target }) => letGo(target));
  // A list gets the focus back from its options, also when nothing else has been chosen.
  part.addEventListener('focusin', ({ target, relatedTarget }) => {
    if (target instanceof HTMLSelectElement && relatedTarget instanceof HTMLOptionElement) letGo(target);
  });
}
