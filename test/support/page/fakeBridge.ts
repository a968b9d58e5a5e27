import { type Bridge, PUSHES } from '../../../shared/bridge/index.ts'

type Member = keyof Bridge
type PushMember = keyof typeof PUSHES
type PushValue<M extends PushMember> = Parameters<Parameters<Bridge[M]>[0]>[0]
/** What the main half answers, as a value or a promise. `undefined` takes a member away. */
type Answers = {
  [M in Member]?: ((...args: Parameters<Bridge[M]>) => unknown) | undefined
}

const members: Record<string, unknown> = {}
let calls: { member: string; args: unknown[] }[] = []
let listeners: { member: string; hear: (value: never) => void }[] = []

// The page takes its bridge once, when its first module is loaded. The object therefore stays the same.
window.varova = members

/**
 * The page's bridge in tests. It has every subscription and only those requests that the test answers; all others
 * are missing, as in a build that lacks them.
 */
export const fakeBridge = {
  answer(answers: Answers): void {
    for (const [member, answer] of Object.entries(answers)) {
      if (answer === undefined) delete members[member]
      else members[member] = record(member, answer as (...args: unknown[]) => unknown)
    }
  },

  /** The arguments of each call of this member, in order. */
  calls<M extends Member>(member: M): Parameters<Bridge[M]>[] {
    return calls.filter((call) => call.member === member).map((call) => call.args as Parameters<Bridge[M]>)
  },

  /** The names of all members called, in order. Subscriptions are no calls. */
  called: (): string[] => calls.map((call) => call.member),

  push<M extends PushMember>(member: M, value: PushValue<M>): void {
    for (const { hear } of listeners.filter((one) => one.member === member)) hear(value as never)
  },

  listeners: (member: PushMember): number => listeners.filter((one) => one.member === member).length,

  reset(): void {
    calls = []
    listeners = []
    for (const member of Object.keys(members)) delete members[member]
    for (const member of Object.keys(PUSHES)) members[member] = subscribe(member)
    window.varova = members
  },
}
fakeBridge.reset()

const record =
  (member: string, answer: (...args: unknown[]) => unknown) =>
  async (...args: unknown[]): Promise<unknown> => {
    calls.push({ member, args })
    return answer(...args)
  }

function subscribe(member: string) {
  return (hear: (value: never) => void): (() => void) => {
    const listener = { member, hear }
    listeners.push(listener)
    return () => {
      listeners = listeners.filter((one) => one !== listener)
    }
  }
}
