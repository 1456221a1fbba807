import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { findChromium } from './dev/chromium.js';
import { modulePath } from './dev/module-path.js';

const electron = fileURLToPath(new URL('dev/electron/index.js', import.meta.url));

export default defineConfig({
  // Two runs in one checkout do not take each other's files away.
  cacheDir: join(tmpdir(), 'vite'),
  plugins: [modulePath()],
  resolve: { alias: { electron } },
  test: {
    // On a machine that does other work too, a sound test can take long.
    testTimeout: 600_000,
    hookTimeout: 600_000,
    expect: { poll: { timeout: 120_000 } },
    // Only what stands here counts for this one.
    browser: { connectTimeout: 240_000 },
    setupFiles: ['dev/steady-tests.js'],
    // Once in some thousand tests, the browser loses a key or crashes. The report names what has passed at the second try only.
    retry: 1,
    projects: [
      {
        extends: true,
        test: {
          name: 'node',
          environment: 'node',
          include: ['src/**/*.test.ts', 'dev/**/*.test.ts'],
          exclude: ['src/**/*.window.test.ts'],
          setupFiles: ['dev/own-user-data.js'],
        },
      },
      {
        extends: true,
        // What was prepared for an earlier state of the sources lacks the latest packages' parts, and the page would be
        // loaded anew in the middle of its tests.
        optimizeDeps: { force: true },
        test: {
          name: 'window',
          include: ['src/**/*.window.test.ts'],
          globalSetup: ['src/storage/main/test-main-process.ts'],
          setupFiles: ['dev/empty-storage.js', 'dev/seen-first.js', 'src/shell/test-lasting-toasts.ts'],
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({ launchOptions: { executablePath: findChromium() } }),
            instances: [{ browser: 'chromium' }],
          },
        },
      },
      {
        extends: true,
        test: {
          name: 'app',
          environment: 'node',
          include: ['tests/**/*.test.ts'],
          // Each test runs the whole application with a browser of its own, and after the quicker tests.
          sequence: { groupOrder: 1 },
          maxWorkers: 4,
        },
      },
    ],
  },
});
