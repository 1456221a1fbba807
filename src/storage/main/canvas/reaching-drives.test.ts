/*
 * Checks that driveAnswers asks once per drive, with the file thread mocked so that its calls can
 * be counted.
 */
import { expect, test, vi } from 'vitest';
import { inFileThread } from './file-threads';
import { driveAnswers } from './reaching-drives';

vi.mock('./file-threads', () => ({ inFileThread: vi.fn(async () => {}) }));

test.runIf(process.platform !== 'win32')(
  'projects of one folder are asked for together, and no other waits for them',
  async () => {
    const projects = ['项目/王宅', '项目/李宅', '项目/周宅', 'nas/villa'].map((name) => `/home/anna/${name}`);
    await Promise.all(projects.map(driveAnswers));
    // The leading slash gives an empty first part, so index 3 is the folder after 'anna'.
    const asked = vi.mocked(inFileThread).mock.calls.map(([, path]) => String(path).split('/')[3]);
    expect(asked).toEqual(['项目', 'nas']);
  },
);
