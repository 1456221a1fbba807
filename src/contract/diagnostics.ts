/** What this installation can say about itself. The logs come without keys and tokens. */
export interface DiagnosticsReport {
  ok: true;
  boot: string;
  crash: string;
  /** The health record as it was last written. */
  health: Record<string, unknown> | null;
  environment: {
    version: string;
    /** Versions of the desktop shell, its browser engine and its script runtime. */
    shell?: string;
    browser?: string;
    scriptRuntime?: string;
    platform: string;
    arch: string;
  };
}
