/** What most requests answer: the data, or a message for the user. */
export type Outcome<Data = object> = ({ ok: true } & Data) | { ok: false; msg: string };

/** What was asked for; fails with the message for the user. */
export function answered<Data extends object>(outcome: Outcome<Data>): { ok: true } & Data {
  if (!outcome.ok) throw new Error(outcome.msg);
  return outcome;
}

/** The answer where a failure only means that the thing is not there. */
export type Available<Data = object> = ({ ok: true } & Data) | { ok: false };
