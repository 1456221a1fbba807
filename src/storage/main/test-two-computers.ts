import { cpSync, existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { vi } from 'vitest';
import type { NodeRecord } from '../../contract/canvas-state';
import { canvasOf, card, change } from './canvas/test-canvas';

/** For tests: the application on one of several computers, with a designer who adds pictures to one project. */
export interface Computer {
  /** The ids of all pictures whose save was answered. */
  saved: string[];
  add(): void;
  save(): Promise<void>;
  /** The designer comes back to the window, which looks at the files. */
  comeBack(): Promise<void>;
  compact(): Promise<void>;
}

/** Starts a copy of the application that shares nothing but the folder with any other. */
export async function startComputer(name: string, projectPath: string): Promise<Computer> {
  vi.resetModules();
  const { isCurrentCanvas, loadCanvasState } = await import('./canvas/load-canvas');
  const { compactCanvas, saveCanvas, saveCanvasDiff } = await import('./canvas/save-canvas');
  const { startAutomaticVersions } = await import('./versions/automatic-versions');
  startAutomaticVersions();

  const saved: string[] = [];
  let pictures = 0;
  let shown: NodeRecord[] = [];
  let unsaved: NodeRecord[] = [];
  let revision = 0;
  let isKnown = false;

  async function save() {
    const [whole, nodes] = [[...shown], unsaved];
    unsaved = [];
    const answer = await (isKnown
      ? saveCanvasDiff(projectPath, change({ nodeUpserts: nodes }))
      : saveCanvas(projectPath, canvasOf(...whole)));
    isKnown = answer.ok;
    if (answer.ok) {
      revision = answer.revision;
      saved.push(...nodes.map(({ id }) => id));
    } else {
      unsaved = [...nodes, ...unsaved];
    }
  }

  return {
    saved,
    add() {
      const picture = card(`${name}${++pictures}`);
      shown.push(picture);
      unsaved.push(picture);
    },
    save,
    async comeBack() {
      if (unsaved.length > 0) await save();
      if (unsaved.length > 0 || (await isCurrentCanvas(projectPath, revision))) return;
      const found = await loadCanvasState(projectPath);
      isKnown = found.ok && found.source !== 'backup' && found.source !== 'temp';
      if (!found.ok || !isKnown) return;
      shown = [...found.state.nodes];
      revision = found.revision;
    },
    async compact() {
      await compactCanvas(projectPath, true);
    },
  };
}

/** For tests: a program that keeps two folders the same, one file after the other, as such programs do. */
export function synchroniser(folders: readonly [string, string], random: () => number) {
  /** What both folders had of a file last; for half a file, what will be whole. */
  const common = new Map<string, string | null>();
  const halves = new Map<string, { folder: string; half: string }>();
  const read = (folder: string, name: string) =>
    existsSync(join(folder, name)) ? readFileSync(join(folder, name), 'utf8') : null;

  function bring(folder: string, name: string, content: string | null) {
    const path = join(folder, name);
    if (content === null) rmSync(path, { force: true });
    else {
      mkdirSync(dirname(path), { recursive: true });
      writeFileSync(`${path}.coming`, content);
      renameSync(`${path}.coming`, path);
    }
  }

  function synchronise(name: string, mayBeHalf: boolean) {
    const half = halves.get(name);
    const texts = folders.map((folder) => {
      const text = read(folder, name);
      return half?.folder === folder && half.half === text ? (common.get(name) ?? null) : text;
    });
    const before = common.get(name) ?? null;
    const changed = folders.filter((_, place) => texts[place] !== before);
    if (changed.length === 0 && !half) return;
    // Half a file is whole the next time, unless something newer has come.
    const whole = folders.find((folder) => folder !== half?.folder);
    const [only = whole] = changed;
    const winner = changed.length < 2 ? folders.indexOf(only ?? '') : Number(random() < 0.5);
    const other = folders[1 - winner] ?? '';
    const content = texts[winner] ?? null;
    // Of two changes, one is gone. Most such programs would put it aside under another name.
    common.set(name, content);
    halves.delete(name);
    if (content && mayBeHalf && random() < 0.2) {
      const part = content.slice(0, random() * content.length);
      bring(other, name, part);
      halves.set(name, { folder: other, half: part });
    } else {
      for (const folder of folders) if (read(folder, name) !== content) bring(folder, name, content);
    }
  }

  const names = () => {
    const found = folders.flatMap((folder) =>
      readdirSync(join(folder, 'Config'), { recursive: true, encoding: 'utf8' }).map((name) => join('Config', name)),
    );
    return [...new Set([...found, ...common.keys()])].filter((name) => /\.jsonl?$/.test(name));
  };

  return {
    /** Some of the files come, now and then only half of one. */
    some() {
      for (const name of names()) if (random() < 0.4) synchronise(name, true);
    },
    all() {
      for (const name of names()) synchronise(name, false);
    },
  };
}

export function copyOfProject(projectPath: string): string {
  const copy = `${projectPath}-elsewhere`;
  cpSync(projectPath, copy, { recursive: true });
  return copy;
}
