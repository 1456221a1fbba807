import 'vitest';

declare module 'vitest' {
  export interface ProvidedContext {
    /** Where a test in the page finds the main process. */
    mainProcess: string;
  }
}
