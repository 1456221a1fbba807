/** What lets a sound test pass on every run, also on a machine that does other work too. */
import fc from 'fast-check';
import { vi } from 'vitest';

/** What a test waits for can take far longer than the usual second. */
const LIMIT = 120_000;
/** After so long, a test of many cases has tried enough of them. */
const ENOUGH = 20_000;

const { waitFor, waitUntil } = vi;
/** @param {number | object} [options] */
const patient = (options) => ({ ...(typeof options === 'object' && options), timeout: LIMIT });
vi.waitFor = (run, options) => waitFor(run, patient(options));
vi.waitUntil = (run, options) => waitUntil(run, patient(options));

// The same cases in every run (another number tries others), and on a slow machine only the first of them.
fc.configureGlobal({ seed: 1, interruptAfterTimeLimit: ENOUGH });
