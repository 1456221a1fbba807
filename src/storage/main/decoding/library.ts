import { createRequire } from 'node:module';

/** The library that decodes pictures, in the build that runs here. */
export async function loadLibrary() {
  if (process.platform === 'linux' && process.versions.electron) takeWebAssembly();
  const { default: sharp } = await import('sharp');
  // It would keep the latest files open, and Windows would not let their owner move them.
  sharp.cache(false);
  return sharp;
}

/**
 * On Linux, Electron has a copy of GLib in it, and the library's native build brings another: the process ends when they
 * meet. The WebAssembly build has the same interface, and is found in the native one's place.
 */
function takeWebAssembly(): void {
  const own = createRequire(import.meta.url);
  const { cache, resolve } = createRequire(own.resolve('sharp'));
  own('@img/sharp-wasm32/sharp.node');
  try {
    cache[resolve(`@img/sharp-linux-${process.arch}/sharp.node`)] = cache[own.resolve('@img/sharp-wasm32/sharp.node')];
  } catch {
    // Where there is no native build, the library takes the other one by itself.
  }
}
