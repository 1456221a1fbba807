/** Lets `import 'electron'` find the stand-in. @type {import('node:module').ResolveHook} */
export async function resolve(specifier, context, next) {
  if (specifier !== 'electron') return next(specifier, context);
  return { url: new URL('./index.js', import.meta.url).href, shortCircuit: true };
}
