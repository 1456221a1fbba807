/**
 * For tests: for how many milliseconds this process has worked until it was done. On a busy machine, others take most of the
 * time that a clock tells.
 */
export async function effortOf(run: () => unknown): Promise<number> {
  const before = process.cpuUsage();
  await run();
  const { user, system } = process.cpuUsage(before);
  return (user + system) / 1000;
}
