/*
 * Answers sendCanvas from a stubbed window.desktop that refuses differences, and records the order
 * in which the requests go out.
 */
import { expect, test, vi } from 'vitest';
import type { CanvasDiff, CanvasState } from '../../contract/canvas-state';
import { sendCanvas } from './save-requests';

test('a main process that cannot take differences gets the whole state, from then on at once', async () => {
  const asked: string[] = [];
  const request = async (name: string) => {
    asked.push(name);
    // The wording matters: sendDiff takes a failure that says “no handler registered” as a refusal
    // and rethrows the rest.
    if (name === 'canvas:saveDiff') throw new Error("No handler registered for 'canvas:saveDiff'");
    return { answer: name === 'canvas:apiVersion' ? 2 : { ok: true, mode: 'full', bytes: 1 } };
  };
  vi.stubGlobal('window', { desktop: { request } });
  const diff: CanvasDiff = { nodeUpserts: [], nodeDeletes: [], edgeUpserts: [], edgeDeletes: [], meta: {} };
  const state = { nodes: [] } as unknown as CanvasState;
  expect(await sendCanvas({ id: 'p', path: '/p' }, diff, state)).toMatchObject({ mode: 'full' });
  expect(await sendCanvas({ id: 'p', path: '/p' }, diff, state)).toMatchObject({ mode: 'full' });
  // The refusal has set the version to 0, so the second call skips canvas:saveDiff.
  expect(asked).toEqual(['canvas:apiVersion', 'canvas:saveDiff', 'canvas:save', 'canvas:save']);
});
