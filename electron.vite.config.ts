import { defineConfig } from 'electron-vite';

// `build` in dev/run.js removes what no open application can need any more.
const emptyOutDir = false;

/** Three builds: the main process, the sandboxed preload script (one file, without modules), and the page. */
export default defineConfig({
  main: {
    build: { emptyOutDir, sourcemap: true, rollupOptions: { input: { index: 'src/main.ts' } } },
  },
  preload: {
    build: {
      emptyOutDir,
      sourcemap: true,
      externalizeDeps: false,
      rollupOptions: {
        input: { index: 'src/desktop/preload.ts' },
        output: { format: 'cjs', entryFileNames: '[name].cjs' },
      },
    },
  },
  renderer: {
    root: 'src/page',
    base: './',
    build: { emptyOutDir, sourcemap: true, rollupOptions: { input: 'src/page/index.html' }, assetsInlineLimit: 0 },
  },
});
