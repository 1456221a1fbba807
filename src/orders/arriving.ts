import { addImage, type ImageFields, type PictureToPlace } from '../canvas/kinds/image/add-image';
import type { ProjectScope } from '../canvas/stage/project-scope';
import type { FinishedPicture, Placed } from './order-record';
import { type Step, waysFor } from './order-steps';

interface Arriving {
  /** The project that the picture is for, on the canvas or not. */
  scope: ProjectScope;
  picture: FinishedPicture;
  /** Of the node that it gets. */
  id: string;
  /** Where it belongs, asked at the last moment. */
  describe(stored?: PictureToPlace): ImageFields;
}

type Arrival<Plan> = (plan: Plan, arriving: Arriving) => Promise<Placed>;

const arrivals = waysFor<Arrival<Step>>();

/** Whoever makes something else of a picture than a plain one registers how it is stored and comes onto the canvas. */
export function registerArrival<Plan extends Step>(step: Plan['step'], arrive: Arrival<Plan>): void {
  arrivals.register(step, arrive as Arrival<Step>);
}

export async function arrive(arrival: Step | undefined, arriving: Arriving): Promise<Placed> {
  if (arrival) return arrivals.of(arrival)(arrival, arriving);
  const { scope, picture, describe, id } = arriving;
  return addImage(scope, picture, describe, id);
}
