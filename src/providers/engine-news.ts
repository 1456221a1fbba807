import { followersOf } from '../contract/followers';

/** Tells that an engine has other settings now, or lists other models. */
export const { follow: followEngines, tell: tellOfEngines } = followersOf('the engines');
