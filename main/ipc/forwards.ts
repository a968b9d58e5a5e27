import type { Request } from '../../shared/bridge/member.ts'

/**
 * The handlers of an area, by member. A handler answers with what the member promises. What it is called with can
 * be anything, because the page sent it.
 */
export type Forwards<Members> = {
  readonly [Member in keyof Members]?: Members[Member] extends Request<
    infer Signature extends (...args: never[]) => unknown
  >
    ? (...args: Unchecked<Parameters<Signature>>) => ReturnType<Signature> | Promise<ReturnType<Signature>>
    : never
}

type Unchecked<Args> = { [Place in keyof Args]: unknown }
