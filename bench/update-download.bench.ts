/** The memory of the main process while an installer of 500 MB comes, against one of 5 MB. */
import { spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { bringInstaller } from '../src/update-service/main/installing/bring-installer';

const MEGABYTE = Buffer.alloc(2 ** 20, 'virda');
const SIZES = [5, 500, 5, 500, 5, 500];

/** In a process of its own, whose memory does not count. It sends as many megabytes as its address says. */
const SERVER = `
const part = Buffer.alloc(2 ** 20, 'virda');
const server = require('node:http').createServer(async ({ url }, response) => {
  const megabytes = parseInt(url.slice(1));
  response.writeHead(200, { 'content-length': megabytes * part.length });
  for (let sent = 0; sent < megabytes; sent++)
    if (!response.write(part)) await new Promise((resolve) => response.once('drain', resolve));
  response.end();
});
server.listen(0, '127.0.0.1', () => console.log(server.address().port));
`;

const server = spawn(process.execPath, ['-e', SERVER], { stdio: ['ignore', 'pipe', 'inherit'] });
const [port] = await once(server.stdout, 'data');
const most: Record<number, number> = {};
for (const megabytes of SIZES) most[megabytes] = Math.max(most[megabytes] ?? 0, await memoryFor(megabytes));
server.kill();
const [small = Number.NaN, large = Number.NaN] = Object.values(most);
console.log(
  `  an installer of 500 MB takes ${(large / small).toFixed(2)} × the memory of one of 5 MB` +
    ` (${large.toFixed(0)} MB against ${small.toFixed(0)} MB; target: at most 1.2)`,
);

/** The most that the process has taken meanwhile, in megabytes. */
async function memoryFor(megabytes: number): Promise<number> {
  const digest = createHash('sha256');
  for (let i = 0; i < megabytes; i++) digest.update(MEGABYTE);
  const release = {
    version: `0.0.${megabytes}`,
    url: `http://127.0.0.1:${String(port).trim()}/${megabytes}`,
    sha256: digest.digest('hex'),
    size: megabytes * MEGABYTE.length,
  };
  let seen = 0;
  const look = () => {
    seen = Math.max(seen, process.memoryUsage().rss / MEGABYTE.length);
  };
  const watch = setInterval(look, 10);
  await bringInstaller(release, [], { signal: new AbortController().signal, progress: look });
  clearInterval(watch);
  return seen;
}
