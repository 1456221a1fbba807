import type { ProjectScope } from '../canvas/stage/project-scope';
import { pictureAt } from '../providers/requests/picture-in-reply';
import type { FinishedPicture, Left } from './order-record';
import { type Step, waysFor } from './order-steps';

interface Made {
  /** The project that the picture is for. It need not be on the canvas: what else the step takes is read from its files. */
  scope: ProjectScope;
  /** Where the page can read what the service has made. */
  address: string;
}

type Finish<Plan> = (plan: Plan, made: Made) => Promise<FinishedPicture>;

const finishes = waysFor<Finish<Step>>();

/**
 * Whoever has pictures made that are not done yet when they come registers their last step. When it fails, the picture waits
 * and can be finished later, at no charge. An `EngineError` `no-picture` says that it is none, and never will be: nothing
 * waits then.
 */
export function registerFinish<Plan extends Step>(step: Plan['step'], finish: Finish<Plan>): void {
  finishes.register(step, finish as Finish<Step>);
}

/** The picture as it is to be stored. */
export async function finished(scope: ProjectScope, { id, order }: Left, address: string): Promise<FinishedPicture> {
  const { finish, pictures } = order;
  if (!finish) return address;
  const way = finishes.of(finish);
  const isAway = /^https?:/i.test(address);
  const here = isAway ? await pictureAt(address, [], { delivery: id, isOneOfMany: !!pictures }) : { address };
  return way(finish, { scope, address: here.address });
}
