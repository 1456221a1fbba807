/*
 * Loads a small page, decodes its images and prints it to PDF in sixty hidden windows, one after
 * another, and logs where a round gets stuck. The timer reads the shared `step` after nine
 * seconds. A stuck round, or one that leaves files behind, is only logged and does not fail the
 * test.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { app, BrowserWindow } from 'electron';
import sharp from 'sharp';
import { expect, test, vi } from 'vitest';

test('hang', async () => {
  // Without a listener, Electron quits once the last window is gone.
  app.on('window-all-closed', () => {});
  await sharp({ create: { width: 64, height: 36, channels: 3, background: '#7a8f6a' } })
    .png()
    .toFile('/tmp/hang.png');
  writeFileSync('/tmp/hang.html', '<title>x</title><body>hello<img src="hang.png"><img src="hang.png?2">');
  for (let i = 0; i < 60; i++) {
    let step = 'load';
    const temporary = mkdtempSync('/tmp/hangdir-');
    // A fresh folder for each round, so that whatever is left in it comes from this round.
    process.env.TMPDIR = temporary;
    const late = setTimeout(() => console.log(i, 'late at', step), 9000);
    const window = new BrowserWindow({ show: false });
    // Goes on after ten seconds at the latest, one second after the log.
    await Promise.race([
      (async () => {
        await window.loadURL('file:///tmp/hang.html');
        step = 'evaluate';
        await window.webContents.executeJavaScript(
          'Promise.allSettled(Array.from(document.images, (image) => image.decode())).then(() => true)',
        );
        step = 'print';
        await window.webContents.printToPDF({
          printBackground: true,
          preferCSSPageSize: true,
          pageSize: { width: 4, height: 4 },
        });
        step = 'done';
      })(),
      new Promise((r) => setTimeout(r, 10000)),
    ]);
    clearTimeout(late);
    window.destroy();
    step = 'cleaning';
    await vi
      .waitFor(() => expect(readdirSync(temporary)).toEqual([]), 10_000)
      .catch(() => console.log(i, 'left', readdirSync(temporary)));
    rmSync(temporary, { recursive: true, force: true });
  }
}, 600000);
