/** Whether there is a screen to show the window on. */
export const onScreen =
  process.env.STAND_IN_HEADLESS !== '1' &&
  (process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY));
