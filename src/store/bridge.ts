import type { Bridge, PUSHES, QUIET_PUSHES } from '../../shared/bridge/index.ts'

declare global {
  interface Window {
    varova?: Partial<Bridge>
    plimo?: Partial<Bridge>
  }
}

/** The main half, as far as this page can reach it. Test a member before you use it, or go through `ask`. */
export const bridge: Partial<Bridge> = window.varova ?? window.plimo ?? {}

type Requests = {
  [M in keyof Bridge as Bridge[M] extends (...args: never[]) => Promise<unknown> ? M : never]: Bridge[M]
}
type Args<M extends keyof Requests> = Parameters<Requests[M]>
type Answer<M extends keyof Requests> = Awaited<ReturnType<Requests[M]>>

/** Asks the main half. A member that the bridge lacks fails like a refused call. */
export async function ask<M extends keyof Requests>(member: M, ...args: Args<M>): Promise<Answer<M>> {
  const call = bridge[member] as ((...args: Args<M>) => Promise<Answer<M>>) | undefined
  if (typeof call !== 'function') throw new Error(`This build has no ${member}.`)
  return await call(...args)
}

/** The answer, or null when the call could not be made or was refused. */
export const bridgeCall = <M extends keyof Requests>(
  member: M,
  ...args: Args<M>
): Promise<Answer<M> | null> => bridgeCallOr(member, null, ...args)

/** The answer, or the fallback when there is none. */
export async function bridgeCallOr<M extends keyof Requests, Fallback>(
  member: M,
  fallback: Fallback,
  ...args: Args<M>
): Promise<Answer<M> | Fallback> {
  const probe = await bridgeProbe(member, ...args)
  return probe.called ? probe.value : fallback
}

/** Tells an answer apart from a call that could not be made. */
export async function bridgeProbe<M extends keyof Requests>(
  member: M,
  ...args: Args<M>
): Promise<{ called: true; value: Answer<M> } | { called: false }> {
  try {
    return { called: true, value: await ask(member, ...args) }
  } catch {
    return { called: false }
  }
}

type Subscriptions = { [M in keyof (typeof PUSHES & typeof QUIET_PUSHES)]: Parameters<Bridge[M]>[0] }

/** Hears what the main half tells, if this build tells it. Gives back the function that ends it. */
export function bridgeSubscribe<M extends keyof Subscriptions>(
  member: M,
  hear: Subscriptions[M],
): () => void {
  const subscribe = bridge[member] as ((hear: Subscriptions[M]) => unknown) | undefined
  try {
    const end = subscribe?.(hear)
    return typeof end === 'function' ? () => void end() : () => {}
  } catch {
    return () => {}
  }
}
