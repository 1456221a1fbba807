/** What most requests answer: the data, or a message for the user. */
export type Outcome<Data = object> = ({ ok: true } & Data) | { ok: false; msg: string };

/** The answer where a failure only means that the thing is not there. */
export type Available<Data = object> = ({ ok: true } & Data) | { ok: false };
