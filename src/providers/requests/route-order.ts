import { isDoubaoModel, type PreparedImageRequest } from './prepared-request';
import type { Route } from './routes';
import { sentPictures } from './sent-pictures';

/** Which ways suit a request, the likeliest first. */
interface RouteOrder {
  when(request: PreparedImageRequest): unknown;
  routes: Route[];
  /** The way that has last given a picture on this engine goes first. */
  followsMemory?: true;
}

/** The first that fits counts. */
const ORDERS: RouteOrder[] = [
  { when: hasNoPicture, routes: ['images', 'chat'] },
  { when: (one) => one.isArk, routes: ['images-ref'] },
  { when: (one) => one.maskDataURL, routes: ['edits', 'edits-multi'] },
  { when: isGptImage, routes: ['edits', 'edits-multi', 'edits-plain', 'chat', 'images-ref', 'images-ref-b64'] },
  { when: hasFurther, routes: ['edits-multi', 'chat', 'images-ref', 'images-ref-b64'] },
  { when: (one) => isSeedream(one) && hasOverlay(one), routes: ['edits-multi', 'edits', 'chat', 'edits-plain'] },
  {
    when: (one) => isSeedream(one) && hasStyle(one),
    routes: ['edits-multi', 'edits', 'chat', 'edits-plain', 'images-ref', 'images-ref-b64'],
  },
  { when: isSeedream, routes: ['edits', 'edits-plain', 'chat', 'images-ref', 'images-ref-b64'] },
  {
    when: (one) => hasOverlay(one) && one.styleReferenceDataURL,
    routes: ['edits-multi', 'chat', 'edits', 'edits-plain'],
  },
  {
    when: (one) => hasOverlay(one) && isBanana(one),
    routes: ['edits-multi', 'chat', 'edits', 'edits-plain'],
    followsMemory: true,
  },
  { when: hasOverlay, routes: ['chat', 'edits-multi', 'edits', 'edits-plain'], followsMemory: true },
  {
    when: (one) => hasStyle(one) && isBanana(one),
    routes: ['edits-multi', 'edits', 'chat', 'edits-plain', 'images-ref', 'images-ref-b64'],
  },
  { when: hasStyle, routes: ['edits-multi', 'chat', 'edits', 'edits-plain', 'images-ref', 'images-ref-b64'] },
  {
    when: (one) => one.imageDataURL && isBanana(one),
    routes: ['edits', 'edits-plain', 'chat', 'images-ref', 'images-ref-b64'],
    followsMemory: true,
  },
  {
    when: () => true,
    routes: ['chat', 'edits', 'edits-plain', 'images-ref', 'images-ref-b64'],
    followsMemory: true,
  },
];

/**
 * The ways to ask for a picture, in the order in which they are tried. What the prompt speaks of is sent: a way that
 * would leave out a picture is none.
 */
export function routesFor(request: PreparedImageRequest, remembered: string | null): Route[] {
  const { routes, followsMemory } = ORDERS.find(({ when }) => when(request)) ?? { routes: [] };
  const whole = routes.filter((route) => !SENDS_ONE.includes(route) || fitsInOne(request));
  const known = followsMemory ? whole.filter((route) => route === remembered) : [];
  return [...new Set([...known, ...whole])];
}

const SENDS_ONE: Route[] = ['edits', 'edits-plain'];

/** Whether a single picture holds all that are to be sent: the source alone, or with the style beside it. */
function fitsInOne(request: PreparedImageRequest): boolean {
  const { imageDataURL, singleRef, styleReferenceDataURL } = request;
  const isStyleLeftOut = !!styleReferenceDataURL && singleRef === imageDataURL;
  return !!singleRef && !isStyleLeftOut && !hasOverlay(request) && !hasFurther(request);
}

function hasNoPicture(request: PreparedImageRequest): boolean {
  return sentPictures(request).length === 0;
}

function hasFurther(request: PreparedImageRequest): boolean {
  return [
    ...request.additionalReferenceDataURLs,
    ...request.planRefs,
    request.exteriorReferenceDataURL,
    request.materialReferenceDataURL,
    request.productReferenceDataURL,
  ].some(Boolean);
}

function hasOverlay({ inpaintOverlayDataURL }: PreparedImageRequest): boolean {
  return !!inpaintOverlayDataURL;
}

function hasStyle({ imageDataURL, styleReferenceDataURL }: PreparedImageRequest): boolean {
  return !!imageDataURL && !!styleReferenceDataURL;
}

function isGptImage({ model }: PreparedImageRequest): boolean {
  return /^(chat)?gpt-image/i.test(model);
}

function isBanana({ model }: PreparedImageRequest): boolean {
  return model.includes('nano-banana');
}

function isSeedream({ model }: PreparedImageRequest): boolean {
  return isDoubaoModel(model.toLowerCase());
}
