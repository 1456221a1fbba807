import './launcher.css';
import { projectScope } from '../../canvas/stage/project-scope';
import { wrap } from '../../canvas/stage/stage';
import { letGoAfterMouse } from '../../shell/keys/after-mouse';
import { publish } from '../../shell/publishing';
import { toast } from '../../shell/toast';
import { startMotion } from './motion';

/** The button that opens the assistant, and what moves on it. */
export interface Launcher {
  readonly button: HTMLButtonElement;
  /** The assistant is open, or no longer: the button makes room for it, and nothing moves there meanwhile. */
  setOpen(isOpen: boolean): void;
  /** Something is being carried out: a dot on the button says so, also while the assistant is closed. */
  setBusy(isBusy: boolean): void;
}

interface Published {
  VDCopilotMotion: {
    setOpen(isOpen: boolean): void;
    isAssembled(): boolean;
    /** The cube falls apart again. */
    reset(): void;
  };
}

declare global {
  interface WindowObjects extends Readonly<Published> {}
}

/**
 * Puts the button into the canvas's lower right corner. `toggle` is called when the user presses it, never without a
 * project.
 */
export function startLauncher(toggle: () => void): Launcher {
  const button = document.createElement('button');
  Object.assign(button, {
    id: 'copilot-launch',
    type: 'button',
    title: 'vizu',
    ariaLabel: 'vizu',
    ariaExpanded: 'false',
  });
  button.dataset.takesRoom = '';
  const canvas = document.createElement('canvas');
  canvas.id = 'copilot-cube-motion';
  button.append(canvas);
  wrap().append(button);
  letGoAfterMouse(button);
  const motion = startMotion(button, canvas);

  /** The cube stays one after the pointer has left. */
  let isHeld = false;
  let isByTouch = false;
  const hold = (held: boolean) => {
    isHeld = held;
    motion.setActive(held);
  };

  button.addEventListener('pointerenter', () => motion.setActive(true));
  button.addEventListener('pointermove', motion.turnTo);
  button.addEventListener('pointerleave', () => motion.setActive(isHeld));
  button.addEventListener('pointerdown', ({ pointerType }) => {
    isByTouch = pointerType === 'touch';
  });
  button.addEventListener('click', ({ detail }) => {
    const isFirstTap = isByTouch && detail > 0 && !motion.isAssembled();
    if (projectScope() && !isFirstTap) {
      toggle();
      return;
    }
    hold(true);
    if (!projectScope()) toast('请先新建或打开项目');
  });
  addEventListener('project-opened', () => hold(false));

  const setOpen = (isOpen: boolean) => {
    button.ariaExpanded = String(isOpen);
    button.toggleAttribute('data-takes-room', !isOpen);
    hold(isOpen);
    if (!isOpen) motion.turnBack();
    motion.setCovered(isOpen);
  };
  publish({ VDCopilotMotion: { setOpen, isAssembled: motion.isAssembled, reset: () => hold(false) } });
  return {
    button,
    setOpen,
    setBusy(isBusy) {
      button.ariaBusy = String(isBusy);
    },
  };
}
