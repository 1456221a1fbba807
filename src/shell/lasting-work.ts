import { followersOf } from '../contract/followers';
import type { ProjectRecord } from '../contract/projects';

/** The project that something is done for, whether it is on the canvas or not. */
interface WorkScope {
  readonly project: Pick<ProjectRecord, 'name'>;
}

/**
 * Work that goes on after the step in which it began: a run, an import, a backup. The record is read whenever a canvas or
 * the window is about to go: whoever works keeps it true, or gives it getters.
 */
export interface LastingWork {
  /** Taken at the first step; null for what needs no project on the canvas. */
  readonly scope: WorkScope | null;
  /** Whether it holds something of the project that is stored nowhere yet. */
  readonly unsaved?: boolean;
  /** How many jobs an exit would cut off, the preparation of one included. */
  readonly running?: number;
  /** What such a job does, as it stands before "任务"; a generation unless told otherwise. */
  readonly job?: string;
  /** What no save keeps, as a sentence that says so; empty while there is nothing to lose. */
  readonly lost?: string;
  /** Stores what is unsaved, or waits until it is stored; false, or a failure, when that cannot be. */
  save?(): Promise<boolean>;
}

/** What is on the canvas itself. */
interface CanvasSaver {
  /** The names of the projects with unsaved changes. */
  unsaved(): string[];
  save(): Promise<boolean>;
}

/** How long whoever waits for a disk waits without a word, in milliseconds; then there is another way on. */
export const DISK_PATIENCE = 4000;

const GENERATION = '生成';

/**
 * A round of saving takes along what has changed during the one before. After so many there is something that no save
 * carries.
 */
export const MOST_ROUNDS = 20;

const works = new Set<LastingWork>();
const canvases: CanvasSaver[] = [];
const { follow: followEnds, tell: tellOfEnd } = followersOf('the end of lasting work');

/** The work begins; the function answered ends it. */
export function beginWork(work: LastingWork): () => void {
  works.add(work);
  return () => {
    if (works.delete(work)) tellOfEnd();
  };
}

/** The work lasts until this promise has ended, which is answered. */
export async function lasting<Result>(work: LastingWork, coming: Promise<Result>): Promise<Result> {
  const end = beginWork(work);
  try {
    return await coming;
  } finally {
    end();
  }
}

/**
 * Several jobs last until this promise has ended, which is answered. `left` are still to come; as long as it lasts, it counts
 * as one at least.
 */
export function lastingJobs<Result>(
  scope: WorkScope,
  left: () => number,
  coming: Promise<Result>,
  job?: string,
): Promise<Result> {
  const work = {
    scope,
    job,
    get running() {
      return Math.max(1, left());
    },
  };
  return lasting(work, coming);
}

/** Whoever saves the open canvas registers here. It is saved after all that still comes onto it. */
export function registerCanvasSaver(saver: CanvasSaver): void {
  canvases.push(saver);
}

/** Whether anything is under way that will look for the project's nodes, or add some. */
export function isWorkedOn(scope: WorkScope | null): boolean {
  return scope !== null && [...works].some((work) => work.scope === scope);
}

/** Ends once nothing is under way for the project. */
export async function workEnded(scope: WorkScope): Promise<void> {
  while (isWorkedOn(scope)) {
    await new Promise<void>((resolve) => {
      const unfollow = followEnds(() => {
        unfollow();
        resolve();
      });
    });
  }
}

/** Why the project's nodes have to stay as they are for now, as a word to the user: `then` can follow. Null when they need not. */
export function refusalFor(scope: WorkScope | null, then: string): string | null {
  const running = scope && [...works].find((work) => work.scope === scope && work.running);
  if (running) return `当前项目还有${running.job ?? GENERATION}任务运行中，完成后再${then}`;
  return isWorkedOn(scope) ? `还有图片正在导入，完成后再${then}` : null;
}

/** How many jobs run for a project. */
export function runningJobs(scope: WorkScope | null): number {
  return [...works].reduce((sum, work) => sum + (scope && work.scope === scope ? (work.running ?? 0) : 0), 0);
}

/** All jobs that an exit would cut off, in words; empty without any. */
export function jobsInWords(): string {
  const counts = new Map<string, number>();
  for (const { running = 0, job = GENERATION } of works) if (running) counts.set(job, (counts.get(job) ?? 0) + running);
  return [...counts].map(([job, count]) => `${count} 个${job}任务`).join('、');
}

/** All that an exit would drop for good, each as a sentence. */
export function lossesInWords(): string[] {
  return [...works].flatMap(({ lost }) => lost || []);
}

/** Every project with something unsaved once, the canvas's own changes first. */
export function unsavedProjects(): string[] {
  const names = canvases.flatMap((canvas) => canvas.unsaved());
  const others = [...works].flatMap(({ unsaved, scope }) => (unsaved && scope ? scope.project.name : []));
  return [...new Set([...names, ...others])].filter((name) => name !== '');
}

/** Saves until nothing is unsaved. False as soon as one save does not work, and when something has no way to be saved. */
export async function saveAllWork(): Promise<boolean> {
  for (let round = 0; round < MOST_ROUNDS; round += 1) {
    for (const work of [...works]) {
      if (works.has(work) && work.unsaved && work.save && !(await work.save())) return false;
    }
    for (const canvas of canvases) if (!(await canvas.save())) return false;
    if (unsavedProjects().length === 0) return true;
    if ([...works].some(({ unsaved, save }) => unsaved && !save)) return false;
  }
  return false;
}
