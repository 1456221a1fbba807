/** The faces that the first screens show. */
const FACES = [
  '400 13px "VIRDA Sans"',
  '500 13px "VIRDA Sans"',
  '600 13px "VIRDA Sans"',
  '700 13px "VIRDA Sans"',
].concat('600 27px "VIRDA Serif"', '700 27px "VIRDA Serif"');

let ready: Promise<void> | undefined;

/** Loads the interface's typefaces; settles when every one has loaded or failed. */
export function bundledFontsReady(): Promise<void> {
  ready ??= Promise.allSettled(FACES.map((face) => document.fonts.load(face, '岚筑 ·'))).then(() => {});
  return ready;
}
