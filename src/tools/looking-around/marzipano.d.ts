/** What the application uses of the viewer of panoramas, which comes without types. */
declare module 'marzipano' {
  // Takes the parameters of a view and returns them, corrected where they go beyond a bound.
  type Limiter = (parameters: object) => object;

  interface Look {
    /** All in radians. */
    yaw: number;
    pitch: number;
    fov: number;
  }

  export class RectilinearView {
    constructor(look: Look, limiter: Limiter);
    static limit: {
      /**
       * The resolution bounds how far one can zoom in, the angle how far out.
       */
      traditional(maxResolution: number, maxVFov: number): Limiter;
      pitch(min: number, max: number): Limiter;
    };
    setParameters(look: Look): void;
  }

  export class EquirectGeometry {
    /**
     * Widths are in pixels, one entry for each level of resolution.
     */
    constructor(levels: { width: number }[]);
  }

  export const ImageUrlSource: { fromString(url: string): object };
  // Joins several limiters into one, since a view takes a single limiter.
  export const util: { compose(...limiters: Limiter[]): Limiter };

  export class Viewer {
    constructor(place: HTMLElement, options: { controls: { mouseViewMode: 'drag' }; stage: { antialias: boolean } });
    stage(): { addEventListener(event: 'webglcontextlost', run: () => void): void };
    createScene(scene: { source: object; geometry: EquirectGeometry; view: RectilinearView; pinFirstLevel: boolean }): {
      switchTo(how: { transitionDuration: number }): void;
    };
    /**
     * Gives the running loop, which can be stopped on its own before the viewer is destroyed.
     */
    renderLoop(): { stop(): void };
    destroy(): void;
  }
}
