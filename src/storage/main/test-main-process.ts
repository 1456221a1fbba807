/*
 * Runs the storage side of the main process within the test runner and makes it reachable over
 * HTTP for tests in a page. What the application registers with Electron is collected in a map of
 * handlers and a list of servers. An HTTP request goes through answer to the first collected
 * server, and from there to a route; the requests route calls the handler of that name. Three
 * further routes let a test read, replace or forget a canvas behind the application's back.
 */
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { app, dialog, ipcMain, protocol } from 'electron';
import type { TestProject } from 'vitest/node';
import { removeFolder } from '../../../dev/remove-folder.js';
import { PAGE_ORIGIN, type PageRoute, servePage } from '../../desktop/main/page-protocol';
import { canvasCache } from './canvas/canvas-cache';
import { canvasFilePaths, canvasKey } from './canvas/canvas-paths';
import { plainState } from './canvas/live-state';
import { readCanvas } from './canvas/read-canvas';
import { pictureRoute, registerStorageRequests, thumbnailRoute, uploadRoute } from './index';

type Handler = (event: unknown, payload: unknown) => Promise<unknown>;
type Server = (request: Request) => Promise<Response>;

/**
 * Stands in for the event of a request: sent by a top frame, which has no parent, at the page's
 * own origin.
 */
const page = { senderFrame: { parent: null, url: `${PAGE_ORIGIN}/` } };

/**
 * For tests in the page: the main process's own work with requests and files, without a window. Other programs on this
 * machine could ask it too, but it knows no folder beside its own.
 */
export default async function startMainProcess({ provide }: TestProject): Promise<() => void> {
  const folder = mkdtempSync(join(tmpdir(), 'main-process-'));
  const userData = join(folder, 'user-data');
  mkdirSync(userData);
  app.setPath('userData', userData);
  const handlers = new Map<string, Handler>();
  const servers: Server[] = [];
  // Both replacements must be in place before registerStorageRequests and servePage run, or there
  // would be nothing to collect.
  Object.assign(ipcMain, { handle: (name: string, handler: Handler) => handlers.set(name, handler) });
  Object.assign(protocol, { handle: (_scheme: string, server: Server) => servers.push(server) });
  // Whoever creates a project puts it there.
  Object.assign(dialog, { showOpenDialog: async () => ({ canceled: false, filePaths: [folder] }) });

  registerStorageRequests();
  const requests: PageRoute = async ([name = ''], request) => {
    const text = await request.text();
    // A request without a payload has an empty body, which JSON.parse would throw on.
    return Response.json(await handlers.get(name)?.(page, text ? JSON.parse(text) : undefined));
  };
  servePage(folder, {
    pictures: pictureRoute,
    thumbnails: thumbnailRoute,
    uploads: uploadRoute,
    requests,
    disk,
    replace,
    forget,
  });
  const server = createServer((request, response) => void answer(servers, request, response));
  // Port 0 lets the system pick a free one, so it can be read only once the server is listening.
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  provide('mainProcess', `http://127.0.0.1:${(server.address() as AddressInfo).port}/`);
  return () => {
    server.close();
    // Closing the server leaves connections in use open, so they are ended before the folder goes.
    server.closeAllConnections();
    removeFolder(folder);
  };
}

/** A project's canvas as another process would read it from the disk now. */
const disk: PageRoute = async ([projectPath = '']) => {
  // A string from readCanvas stands for no canvas and is passed on as it is.
  const found = await readCanvas(projectPath);
  return Response.json(typeof found === 'string' ? found : plainState(found.state));
};

/** Another computer has written a project's canvas. */
const replace: PageRoute = async ([projectPath = ''], request) => {
  const { base, journal } = canvasFilePaths(projectPath);
  writeFileSync(base, await request.text());
  // The journal holds changes to the former canvas, which must not be applied to the new one.
  rmSync(journal, { force: true });
  return Response.json(true);
};

/** As after a new start: nothing is known of the project. */
const forget: PageRoute = async ([projectPath = '']) => Response.json(canvasCache.delete(canvasKey(projectPath)));

async function answer([serve]: Server[], request: IncomingMessage, response: ServerResponse): Promise<void> {
  // The page under test has another origin than this server, so the browser needs these headers to
  // let it read answers.
  response.setHeader('access-control-allow-origin', '*');
  response.setHeader('access-control-allow-headers', '*');
  const { method = 'GET', url = '/' } = request;
  // Only a POST keeps its method and body; anything else is passed on as a GET.
  const sent = method === 'POST' ? { method, body: await buffer(request) } : {};
  const answer = await serve?.(new Request(`${PAGE_ORIGIN}${url}`, sent));
  // A browser's preflight must succeed whatever the route says, hence 204 for OPTIONS.
  response.writeHead(method === 'OPTIONS' ? 204 : (answer?.status ?? 404), Object.fromEntries(answer?.headers ?? []));
  response.end(answer && Buffer.from(await answer.arrayBuffer()));
}
