/*
 * Ties each way of asking for a picture to a path below the engine's address and to a function
 * that makes the JSON body or form from a prepared request. `attempt` looks up a route here and
 * spreads what `content` returns into its call.
 */
import type { ServiceCall } from '../../contract/services';
import { mkEditsForm } from './edits-form';
import { mkBodyChat, mkBodyImages } from './json-bodies';
import type { PreparedImageRequest } from './prepared-request';

/** A way of asking for a picture: below which path, and with what. */
interface Way {
  path: string;
  content(request: PreparedImageRequest): Pick<ServiceCall, 'body' | 'form'>;
}

const GENERATIONS = '/images/generations';
const EDITS = '/images/edits';

/**
 * Entries with the same path are linked: when `rememberFailures` reports one of them,
 * `askForPicture` skips the remaining routes below that path.
 */
export const ROUTES = {
  images: { path: GENERATIONS, content: (request) => ({ body: mkBodyImages(request, 'none') }) },
  'images-ref': { path: GENERATIONS, content: (request) => ({ body: mkBodyImages(request, 'data-urls') }) },
  'images-ref-b64': { path: GENERATIONS, content: (request) => ({ body: mkBodyImages(request, 'base64') }) },
  chat: { path: '/chat/completions', content: (request) => ({ body: mkBodyChat(request) }) },
  edits: {
    path: EDITS,
    content: (request) => ({ form: mkEditsForm(request, { hasAllImages: false, hasShape: true }) }),
  },
  'edits-plain': {
    path: EDITS,
    content: (request) => ({ form: mkEditsForm(request, { hasAllImages: false, hasShape: false }) }),
  },
  'edits-multi': {
    path: EDITS,
    content: (request) => ({ form: mkEditsForm(request, { hasAllImages: true, hasShape: true }) }),
  },
} satisfies Record<string, Way>;

/**
 * `satisfies` keeps the literal keys, so a new entry joins this union by itself, but it is tried
 * only once `ORDERS` names it.
 */
export type Route = keyof typeof ROUTES;
