import type { ImageFields } from '../../canvas/kinds/image/add-image';
import type { Point } from '../../canvas/stage/view/view';
import { registerAnswer } from '../../orders/kept-answers';
import type { Cost } from '../../orders/log/generation-log';
import type { Step } from '../../orders/order-steps';
import { type FoundLayers, layersIn } from '../../providers/requests/layer-answer';
import { layerGrid } from './layer-grid';

/** What the layers of a picture are, as orders on the disk say it. */
export interface ToLayers extends Step {
  step: 'layers';
  source: { id: string; room: string };
  /** Where the first one belongs. */
  at: Point;
  /** How wide a card is whose size the service has not told. */
  width: number;
}

/** A kept answer does not tell who has given it. */
type Answer = FoundLayers & Partial<Cost>;

export function startLayerAnswers(): void {
  registerAnswer<Answer, ToLayers>('layers', {
    read: (reply, delivery) => layersIn(reply, { delivery }),
    describe({ images, missing, engineId, model }, plan) {
      const grid = layerGrid(images, plan.width);
      return {
        missing,
        cost: engineId ? { engineId, model } : undefined,
        pictures: images.map(({ place, dataURL, name, background }) => ({
          place,
          address: dataURL,
          describe: () => describeLayer(plan, background ? '背景' : name, grid[place]),
        })),
      };
    },
  });
}

function describeLayer({ source, at }: ToLayers, label: string, { x, y }: Point = { x: 0, y: 0 }): ImageFields {
  return {
    label,
    x: Math.round(at.x + x),
    y: Math.round(at.y + y),
    room: source.room,
    source: source.id,
    toolKind: 'layers',
    edge: { from: source.id, port: 'source', role: 'flow' },
  };
}
