import type { Call } from './call';
import type { DeliveryId } from './services';

/** How far a long job is. */
export interface TaskProgressEvent {
  requestId: string;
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

/** A job that can be cancelled by its id. Without an id it gets one. */
interface Cancellable {
  requestId?: string;
}

type Failure = { ok: false; message: string };

/** After the start of a job, a failure says which one it was, and whether it was cancelled. */
export type JobFailure = Failure & { requestId?: string; canceled?: true };

/** In the window, `dataURL` is the address of a `ReceivedPicture`; or its web address, when it could not be fetched yet. */
type JobAnswer<Data> = ({ ok: true; dataURL: string; requestId: string } & Data) | JobFailure;

type CheckAnswer<Data> = ({ ok: true } & Data) | Failure;

type CancelRequest = Call<Cancellable, { ok: true } | Failure>;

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

export interface PanoramaRequest extends EngineAccess, Cancellable {
  imageDataURL?: string;
  maskDataURL?: string;
  prompt?: string;
}

/** The services that make a picture in a job of their own, and the runtime on this machine. */
export interface ImageServiceRequests {
  'runninghub:check': Call<EngineAccess, CheckAnswer<{ account: Record<string, unknown> }>>;
  /** Answers the picture's address; fails with the reason, as the next two do. */
  'runninghub:generate': Call<
    EngineAccess & Kept & { prompt?: string; imageDataURL?: string; size?: string; aspect?: string },
    string
  >;
  'runninghub:upscale': Call<UpscaleRequest, { ok: true; urls: string[]; taskId: string; resolution: string }>;
  'runninghub:panorama-repair': Call<
    PanoramaRequest & PanoramaWorkflow,
    { ok: true; dataURL: string; taskId: string; requestId: string }
  >;
  'runninghub:panorama-cancel': CancelRequest;

  /** "refine" where the finer of the two runtimes is installed. */
  'local-lama:status': Call<undefined, CheckAnswer<{ label: string; mode: 'refine' | 'fast'; root: string }>>;
  'local-lama:panorama-repair': Call<
    Cancellable & { imageDataURL?: string; radius?: number },
    JobAnswer<{ engine: string; warning: string }>
  >;
  'local-lama:panorama-cancel': CancelRequest;

  'topaz302:check': Call<EngineAccess, CheckAnswer<{ models: number }>>;
  'topaz302:upscale': Call<
    UpscaleRequest & Cancellable & { targetShortEdge?: number; model?: string },
    JobAnswer<{ taskId: string }>
  >;
  'topaz302:cancel': CancelRequest;

  'bailian:panorama-repair': Call<
    PanoramaRequest & { foregroundDataURL?: string; model?: string },
    JobAnswer<{ taskId: string }>
  >;
  'bailian:panorama-cancel': CancelRequest;

  'replicate:check': Call<EngineAccess, CheckAnswer<{ account: string; model: string }>>;
  'replicate:lama-repair': Call<PanoramaRequest, JobAnswer<{ predictionId: string }>>;
  'replicate:lama-cancel': CancelRequest;
}

/** Sent to the window that has asked for the job. */
export interface ImageServiceEvents {
  'runninghub:panorama-progress': TaskProgressEvent;
  'local-lama:panorama-progress': TaskProgressEvent;
  'topaz302:progress': TaskProgressEvent;
  'bailian:panorama-progress': TaskProgressEvent;
  'replicate:lama-progress': TaskProgressEvent;
}
