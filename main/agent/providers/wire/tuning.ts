import type { StreamArgs } from '../types.ts'

export interface Tuning {
  topP?: number
  stop?: string[]
  parallelToolCalls?: boolean
}

/** The tuning knobs that are set and valid: those of the call before those of the model choice. */
export function tuningOf(args: StreamArgs): Tuning {
  const sources = [args, args.model]
  const topP = sources
    .map((source) => source.topP)
    .find((value) => typeof value === 'number' && inRange(value))
  // A list on the call counts even when nothing in it is usable.
  const stop = sources
    .map((source) => source.stop)
    .find((value) => Array.isArray(value))
    ?.filter((entry) => typeof entry === 'string' && entry !== '')
  const parallel = sources
    .map((source) => source.parallelToolCalls)
    .find((value) => typeof value === 'boolean')
  return {
    ...(topP === undefined ? {} : { topP }),
    ...(stop?.length ? { stop } : {}),
    ...(parallel === undefined ? {} : { parallelToolCalls: parallel }),
  }
}

const inRange = (topP: number) => topP > 0 && topP <= 1
