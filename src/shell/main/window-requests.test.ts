/*
 * Runs openWebLink with openExternal replaced, so that no browser opens and the addresses handed
 * over can be counted.
 */
import { shell } from 'electron';
import { expect, test, vi } from 'vitest';
import { openWebLink } from './window-requests';

test('only web addresses reach the system', async () => {
  const opened = vi.spyOn(shell, 'openExternal').mockResolvedValue();
  expect(await openWebLink('https://studio.example/a?b=1')).toEqual({ ok: true });
  for (const address of ['mailto:a@b.example', 'file:///etc/passwd', 'javascript:alert(1)', 'smb://host/x']) {
    expect(await openWebLink(address)).toEqual({ ok: false, msg: '仅支持打开网页链接' });
  }
  expect(await openWebLink('no address')).toMatchObject({ ok: false, msg: expect.stringMatching(/./) });
  // Of the six addresses so far only the first was handed over; the others were answered before
  // openExternal was reached.
  expect(opened.mock.calls).toEqual([['https://studio.example/a?b=1']]);
  opened.mockRejectedValue(new Error(''));
  expect(await openWebLink('https://studio.example/')).toEqual({ ok: false, msg: '无法打开链接' });
});
