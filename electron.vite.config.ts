import { defineConfig } from 'electron-vite';

/** Three builds: the main process, the sandboxed preload script (one file, without modules), and the page. */
export default defineConfig({
  main: {
    build: { sourcemap: true, rollupOptions: { input: { index: 'src/main.ts' } } },
  },
  preload: {
    build: {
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
    build: { sourcemap: true, rollupOptions: { input: 'src/page/index.html' }, assetsInlineLimit: 0 },
  },
});
