import type { Call } from './call';
import type { DeliveryId, ServiceFailure } from './services';

/** How far a long job is. */
export interface TaskProgressEvent {
  /** The step that it has reached. */
  phase: string;
  elapsedMs: number;
  /** For the user: the step in words, or what the service calls its state. */
  message: string;
  /** RunningHub and DashScope: the job's id at the service, once it has one. */
  taskId?: string;
  /** Replicate: the same. */
  predictionId?: string;
}

/** The settings of the engine that a request uses. What is left out is taken from the stored ones. */
export interface EngineAccess {
  apiKey?: string;
  baseURL?: string;
}

type Answer<Data> = ({ ok: true } & Data) | { ok: false; message: string; about?: JobFailure };

/** What is known of a job's failure beside the message. A request that fails tells it, too. */
export interface JobFailure {
  /** Why there is no reply. */
  failure?: ServiceFailure;
  /** With what status the service has refused. A full queue counts as 429. */
  status?: number;
  /** So many milliseconds the service had worked on the order; without end once it had taken that on, missing where it got none. */
  worked?: number;
  /** So many of them a proxy may have needed to pass the order on. */
  inProxy?: number;
}

/**
 * A job takes minutes and tells how far it is. In the window, `dataURL` is the address of a `ReceivedPicture`; or its web
 * address, when it could not be fetched yet.
 */
type Job<Payload, Data> = Call<Payload, Answer<{ dataURL: string } & Data>, TaskProgressEvent>;

/** What a service makes is kept until the window has stored it: as the answer of a service that names its pictures. */
interface Kept {
  delivery?: DeliveryId;
}

/** The resolutions to which pictures are enlarged, with how many pixels the shorter side gets. */
export const SHORT_EDGES: ReadonlyMap<string, number> = new Map([
  ['1k', 1024],
  ['2k', 2048],
  ['4k', 4096],
]);

export interface UpscaleRequest extends EngineAccess, Kept {
  imageDataURL: string;
  /** One of `SHORT_EDGES`. */
  resolution?: string;
}

/** Where the inputs of the user's own workflow are. */
export interface PanoramaWorkflow {
  appId?: string;
  imageNodeId?: string;
  imageFieldName?: string;
  maskNodeId?: string;
  maskFieldName?: string;
  promptNodeId?: string;
  promptFieldName?: string;
  instanceType?: string;
  usePersonalQueue?: boolean;
}

export interface PanoramaRequest extends EngineAccess, Kept {
  imageDataURL?: string;
  maskDataURL?: string;
  prompt?: string;
}

/** The services that make a picture in a job of their own, and the runtime on this machine. */
export interface ImageServiceRequests {
  'runninghub:check': Call<EngineAccess, Answer<{ account: Record<string, unknown> }>>;
  /** Answers the picture's address; fails with the reason, as the next two do. */
  'runninghub:generate': Call<
    EngineAccess &
      Kept & { prompt?: string; imageDataURL?: string; furtherDataURLs?: string[]; size?: string; aspect?: string },
    string
  >;
  'runninghub:upscale': Call<UpscaleRequest, { ok: true; urls: string[]; taskId: string; resolution: string }>;
  'runninghub:panorama-repair': Job<PanoramaRequest & PanoramaWorkflow, { taskId: string }>;

  /** "refine" where the finer of the two runtimes is installed. */
  'local-lama:status': Call<undefined, Answer<{ label: string; mode: 'refine' | 'fast'; root: string }>>;
  'local-lama:panorama-repair': Job<{ imageDataURL?: string; radius?: number }, { engine: string; warning: string }>;

  'topaz302:check': Call<EngineAccess, Answer<{ models: number }>>;
  'topaz302:upscale': Job<UpscaleRequest & { targetShortEdge?: number; model?: string }, { taskId: string }>;

  'bailian:panorama-repair': Job<PanoramaRequest & { foregroundDataURL?: string; model?: string }, { taskId: string }>;

  'replicate:check': Call<EngineAccess, Answer<{ account: string; model: string }>>;
  'replicate:lama-repair': Job<PanoramaRequest, { predictionId: string }>;
}
