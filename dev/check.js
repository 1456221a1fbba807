/** `npm run check`: checks types, lint, format, imports, exports and requests, and says only what is wrong. */
import { CHECKS } from './checks.js';
import { ensurePackages, orSayWhatIsMissing } from './install.js';

await orSayWhatIsMissing(async () => {
  ensurePackages();
  const results = await Promise.all(Object.values(CHECKS).map((check) => check()));
  // A file can belong to several programs. What explains a fault stands below it, further in.
  const faults = new Set(results.flatMap(({ passed, text }) => (passed ? [] : text.split(/\n(?=\S)/))));
  if (faults.size > 0) console.log([...faults].sort().join('\n'));
  process.exitCode = results.every(({ passed }) => passed) ? 0 : 1;
});
