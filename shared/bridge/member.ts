/**
 * The channel of a member of the bridge. Its type carries what the page calls it with and what the main half
 * answers; while the program runs it is nothing but the channel's name.
 */
export type Request<Signature> = string & { readonly signature?: Signature }
export type Push<Value> = string & { readonly value?: Value }

export const request = <Signature extends (...args: never[]) => unknown>(channel: `plm:${string}`) =>
  channel as Request<Signature>

export const push = <Value>(channel: `plm:${string}`) => channel as Push<Value>

/** How many handlers report a failure: as a value, not as a rejected call. */
export type Reply<Result extends object = object> = ({ ok: true } & Result) | { ok: false; error: string }
