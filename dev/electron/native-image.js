/**
 * A picture as the application gets it from the system.
 * @implements {Pick<Electron.NativeImage, 'isEmpty' | 'toPNG' | 'toDataURL'>}
 */
export class NativeImage {
  #png;

  /** @param {Buffer} png */
  constructor(png) {
    this.#png = png;
  }

  isEmpty = () => this.#png.length === 0;
  toPNG = () => this.#png;
  toDataURL = () => `data:image/png;base64,${this.#png.toString('base64')}`;
}
