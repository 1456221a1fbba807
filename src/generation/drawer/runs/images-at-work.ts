import type { CanvasNode } from '../../../canvas/stage/node-kinds';
import { nodeById } from '../../../canvas/stage/node-list';
import { type ProjectScope, projectScope } from '../../../canvas/stage/project-scope';
import { redrawAround } from '../../../canvas/stage/scene/redrawing-nodes';
import { followersOf } from '../../../contract/followers';

/** An image of which pictures are being made, from the press on until the last one has come. */
interface ImageWork {
  readonly scope: ProjectScope;
  /** The image as it is on the canvas now; undefined while it is not there. */
  image(): CanvasNode | undefined;
  /** How it goes. */
  say(status: string): void;
  end(): void;
}

interface Active extends ImageWork {
  readonly imageId: string;
  status: string;
}

const active = new Set<Active>();
const followers = followersOf('the images at work');

/** `run` is called whenever the work on an image begins, gets on or ends. */
export const followImageWork = followers.follow;

/** Images that come onto the canvas again while they are worked on are seen to be. */
export function startImageWork(): void {
  addEventListener('project-ready', () => {
    for (const work of active) mark(work, true);
  });
}

/** How the work on an image goes; undefined when there is none. */
export function imageStatus({ vdId }: CanvasNode): string | undefined {
  const scope = projectScope();
  return [...active].find((work) => work.scope === scope && work.imageId === vdId)?.status;
}

export function beginImageWork(scope: ProjectScope, { vdId: imageId }: CanvasNode, status: string): ImageWork {
  const work: Active = {
    scope,
    imageId,
    status,
    image: () => (scope.isOpen() ? nodeById(imageId) : undefined),
    say(news) {
      if (news === work.status) return;
      work.status = news;
      followers.tell();
    },
    end() {
      active.delete(work);
      mark(work, false);
      followers.tell();
    },
  };
  active.add(work);
  mark(work, true);
  followers.tell();
  return work;
}

/** The lines to an image at work stand out. */
function mark(work: ImageWork, isRunning: boolean): void {
  const image = work.image();
  if (!image) return;
  redrawAround([image], () => {
    image.vdRunning = isRunning;
  });
}
