/*
 * Runs pairs of project folders through `driveOf` and drops doubles, so one entry left means a
 * shared drive.
 */
import { expect, test } from 'vitest';
import { driveOf } from './drives';

test.runIf(process.platform !== 'win32')('projects beside each other lie on one drive, where that is known', () => {
  const cloud = '/Users/anna/Library/CloudStorage';
  const projects = [
    ['/Users/anna/王宅', '/home/anna/nas'],
    ['/Volumes/NAS/王宅', '/Volumes/NAS/old/李宅'],
    ['/media/anna/USB/王宅', '/media/anna/USB/李宅'],
    [`${cloud}/OneDrive-Studio/王宅`, `${cloud}/OneDrive-Studio/李宅`],
  ];
  // Both paths under `/Volumes/NAS` shrink to that folder; the two in home folders match no known
  // place and stay whole.
  const drives = projects.map((beside) => [...new Set(beside.map(driveOf))]);
  expect(drives).toEqual([
    ['/Users/anna/王宅', '/home/anna/nas'],
    ['/Volumes/NAS'],
    ['/media/anna/USB'],
    [`${cloud}/OneDrive-Studio`],
  ]);
});
