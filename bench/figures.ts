export function median(values: number[]): number {
  return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? Number.NaN;
}

/** Prints how many times the reference something takes, as the ratio of the medians of one run. */
export function printRatio(what: string, measured: number[], reference: number[], target: string): void {
  const [ours, bare] = [median(measured), median(reference)];
  const times = `${ours.toFixed(2)} ms against ${bare.toFixed(2)} ms`;
  console.log(`  ${what}: ${(ours / bare).toFixed(2)} × the reference (${times}; target: ${target})`);
}
