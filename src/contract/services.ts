import type { Call } from './call';
import type { ImageSize } from './image-header';
import type { Available, Outcome } from './outcome';

/** A field of a form that goes to a service: a text, or a picture as a data URL with the name of its file. */
export type ServiceField = { name: string; value: string } | { name: string; fileName: string; dataURL: string };

/** One HTTP request to an AI service. The main process sends it, with the engine's key from the protected store. */
export interface ServiceCall {
  engine: string;
  /** On one of the engine's own servers, that of its settings included: the stored key goes nowhere else. */
  url: string;
  /** Sent as JSON by POST; a call with neither a body nor a form is a GET. */
  body?: Record<string, unknown>;
  form?: ServiceField[];
  /** After so many milliseconds the call fails. */
  limit: number;
  /** A key that the user has typed and not saved yet; it goes to any address. */
  apiKey?: string;
  delivery?: DeliveryId;
}

/**
 * Under this id the main process keeps what a service has answered, through a crash of the page and of the application,
 * until the window says that it is stored: it is paid for. A later answer under the same id takes its place.
 */
export type DeliveryId = string;

/**
 * Something that a service has answered, or is about to, and that no project has yet. This is the life of an order; the files
 * lie in the user data (`answer-store.ts`), and whoever opens the project sees to them (`orders/retrying/recovery.ts`):
 *
 * | what has happened           | where it is noted                           | what follows a crash of the application      |
 * | --------------------------- | ------------------------------------------- | -------------------------------------------- |
 * | it waits for its turn       | `.note`, with `.unsent` beside it           | a card says that nothing is ordered, or paid |
 * | a service is asked          | `.unsent` goes right before that            | a card says that it may be paid              |
 * | a service makes it as a job | `.job`                                      | the job is asked for, and its picture comes  |
 * | the answer has come         | the answer itself; `.job` goes              | the picture comes                            |
 * | a picture is on the canvas  | nowhere but in the page (`begun`)           | it comes once more, as it was not saved      |
 * | some pictures are saved     | as `done` in the `.note`                    | the others come                              |
 * | all are saved               | all files go (`delivery:stored`)            | nothing                                      |
 * | it fails                    | all files go; the canvas has a failure card | the card stays                               |
 *
 * A page that crashes alone leaves the main process waiting: the next page gets the answer in any case.
 */
export interface Delivery {
  id: DeliveryId;
  /** When it came; for one that has not come, when it was asked for. */
  at: number;
  /** Neither under way nor there to be read, it was lost with the application that waited for it. */
  isUnderWay: boolean;
  /** The answer lies on the disk. */
  isKept: boolean;
  /** A service makes it, or has done so, and can be asked for it. */
  isAtService: boolean;
  /** No service has been asked for it yet, or each has refused: nothing is paid. */
  isUnsent: boolean;
  /** Empty when nobody has left one. */
  note: string;
}

/** With this status, services say that they take no more just now: nothing has begun. */
export const TOO_MANY = 429;

/** After so many milliseconds, a service may have done what was ordered. The upload is no work. */
export const SOONEST_WORK = 3000;

/** What the service has answered, whatever its status, with the key replaced in every text. */
export interface ServiceReply {
  status: number;
  /** The content type without its parameters. */
  type: string;
  /** The body, in which the address of each picture stands for it. */
  text: string;
  pictures: ReceivedPicture[];
  /** So many milliseconds the service had the whole request before it began to answer: no work is done while it is sent. */
  worked?: number | undefined;
  /** So many of them a proxy may have needed to pass the request on: it takes all at once, and nobody sees what it has sent. */
  inProxy?: number | undefined;
}

/**
 * A picture that has come from a service. The main process has it: as a text in an answer, it would hold the page up. The
 * page shows and fetches it at its address, and `img:write` takes the address for the picture.
 */
export interface ReceivedPicture {
  /** `received/<id>`, below the page's own origin. */
  address: string;
  /** Null for one that was cut short, and for the formats that have to be decoded for it. */
  size: ImageSize | null;
}
export const RECEIVED = 'received';

/** A picture that lies with a service. */
export interface NamedPicture {
  url: string;
  /** After so many milliseconds in which nothing comes, the connection is given up. */
  limit: number;
  /** The picture takes the place of the answer that is kept under this id. */
  delivery?: DeliveryId;
  /** The answer names others as well: it stays, and the picture is kept beside it until `delivery:stored`. */
  isOneOfMany?: boolean;
}

/**
 * Why there is no reply: no connection was made (nothing was asked for, nothing is paid), the limit passed, or the
 * connection broke after the request had gone out.
 */
export type ServiceFailure = 'unreachable' | 'time-out' | 'broken';

export interface ServiceRequests {
  'service:call': Call<
    ServiceCall,
    { ok: true; reply: ServiceReply } | { ok: false; msg: string; failure?: ServiceFailure }
  >;
  /** Fetches a picture that a service has named by its address, without a key, and checks that it is one. */
  'service:picture': Call<NamedPicture, Outcome<{ picture: ReceivedPicture }>>;
  /**
   * Leaves word of what is to become of an answer, for whoever finds it after a crash. It comes before the request: as long as
   * that is not sent, the delivery counts as unsent where the note says so.
   */
  'delivery:note': Call<{ id: DeliveryId; note: string; isUnsent?: boolean | undefined }, undefined>;
  /** What no project has yet, the oldest first. */
  'delivery:list': Call<undefined, Delivery[]>;
  /** The answer, or the picture itself, as its type says. Waits for one that is still under way. */
  'delivery:read': Call<DeliveryId, Available<{ reply: ServiceReply }>>;
  /** It lies in its project, or nobody wants it. */
  'delivery:stored': Call<DeliveryId, undefined>;
  /** What `bought:keep` has left of the log of what was bought. */
  'bought:kept': Call<undefined, string | null>;
  /** The list of a project's pictures that were undone, as the page has left it. */
  'undone:kept': Call<string, string | null>;
  'undone:keep': Call<{ projectId: string; text: string }, undefined>;
  /** Whether a service can be reached; asked without a key, any status is a yes. */
  'service:probe': Call<'openai' | 'volc', Outcome<{ status: number; milliseconds: number }>>;
}
