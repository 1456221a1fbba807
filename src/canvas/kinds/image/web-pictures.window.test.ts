/*
 * Runs the fetching of web pictures against a faked `img:write`, from the `project-ready` event to
 * the sources that the nodes hold afterwards.
 */
import { expect, test, vi } from 'vitest';
import { refreshCanvas } from '../../stage/after-mutation';
import { placeholderPicture } from '../../stage/media/pictures';
import { openProject, openTestNodes, toasts } from '../../test-nodes';
import { createImageNode } from './image-node';

/**
 * Any address containing 'gone' fails; all others are stored under the same name.
 */
const write = vi.fn(async ({ dataURL }: { dataURL: string }) =>
  dataURL.includes('gone') ? { ok: false, msg: '下载图片失败：403' } : { ok: true, name: 'content-1.png', w: 3, h: 2 },
);

openTestNodes({ 'img:write': write });

test('pictures that are stored as web addresses become files of the project, and what cannot be fetched is told', async () => {
  openProject('别墅');
  const sources = ['https://pictures.example/a.png', 'https://pictures.example/gone.png', 'own.png'];
  // The fourth node repeats the first address, so one stored file has to reach two nodes.
  const nodes = [...sources, ...sources.slice(0, 1)].map((src, place) =>
    createImageNode({ id: `n${place}`, type: 'image', src }, placeholderPicture()),
  );
  refreshCanvas();
  dispatchEvent(new Event('project-ready'));
  await vi.waitFor(() => expect(toasts()).toEqual(['有图片还在网上，没能下载到项目中：下载图片失败：403']));
  expect(nodes.map(({ vdSrc }) => vdSrc)).toEqual(['content-1.png', sources[1], 'own.png', 'content-1.png']);
  // Four nodes, but only two distinct web addresses: 'own.png' is never sent.
  expect(write).toHaveBeenCalledTimes(2);
});
