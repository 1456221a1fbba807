import { validateModelRegistry } from './registry/registry-check';

/** Makes the AI engines ready to be set up and asked. */
export function startProviders(): void {
  validateModelRegistry();
}
