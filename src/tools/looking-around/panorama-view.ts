/// <reference path="./marzipano.d.ts" />
import type { Viewer } from 'marzipano';
import type { ImageSize } from '../../contract/image-header';

/** How the user looks into a panorama at first. */
const FRONT = { yaw: 0, pitch: 0, fov: radians(72) };

const STEEPEST = radians(78);
const WIDEST = radians(88);
const RESOLUTION = 4096;

export interface PanoramaView {
  toFront(): void;
  destroy(): void;
}

/** Shows a panorama from within, in an element of the page. Fails where that is not possible. */
export async function showPanorama(place: HTMLElement, url: string, { w }: ImageSize): Promise<PanoramaView> {
  const { EquirectGeometry, ImageUrlSource, RectilinearView, util, Viewer } = await import('marzipano').catch(
    (cause) => {
      throw new Error('全景查看器未正确加载', { cause });
    },
  );
  const { limit } = RectilinearView;
  const limits = util.compose(limit.traditional(RESOLUTION, WIDEST), limit.pitch(-STEEPEST, STEEPEST));
  const view = new RectilinearView(FRONT, limits);
  let isGone = false;
  let viewer = open();

  function open(): Viewer {
    place.replaceChildren();
    const opened = new Viewer(place, { controls: { mouseViewMode: 'drag' }, stage: { antialias: true } });
    try {
      const [source, geometry] = [ImageUrlSource.fromString(url), new EquirectGeometry([{ width: w }])];
      opened.createScene({ source, geometry, view, pinFirstLevel: true }).switchTo({ transitionDuration: 0 });
    } catch (failure) {
      opened.destroy();
      throw failure;
    }
    opened.stage().addEventListener('webglcontextlost', () => queueMicrotask(openAnew));
    return opened;
  }

  /** The graphics card has lost all that it had: the user goes on looking where that was. */
  function openAnew(): void {
    if (isGone) return;
    viewer.renderLoop().stop();
    try {
      viewer.destroy();
    } catch {
      // It cannot give back what is lost, and has ended all else by then.
    }
    viewer = open();
  }
  return {
    toFront: () => view.setParameters(FRONT),
    destroy() {
      isGone = true;
      viewer.destroy();
    },
  };
}

function radians(degrees: number): number {
  return (degrees * Math.PI) / 180;
}
