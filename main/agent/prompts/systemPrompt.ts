import { SYSTEM_CACHE_SPLIT } from '../providers/systemSplit.ts'
import { dynamicTail, type TailOptions } from './dynamicTail.ts'
import { buildStaticSystemPrefix, type PrefixOptions } from './staticPrefix/index.ts'

export type SystemPromptOptions = PrefixOptions & TailOptions

/** The system prompt of a run: what every run shares, the mark where caching ends, and what this run knows. */
export function buildSystemPrompt(options: SystemPromptOptions): string {
  return memoStaticPrefix(options) + SYSTEM_CACHE_SPLIT + dynamicTail(options)
}

const MAX_PREFIXES = 32
const prefixes = new Map<string, string>()

function memoStaticPrefix(options: PrefixOptions): string {
  const { language, taskMode, mode, effort, textToolProtocol } = options
  const key = [language, taskMode, mode, effort, textToolProtocol].join('|')
  const known = prefixes.get(key)
  if (known !== undefined) return known
  const prefix = buildStaticSystemPrefix(options)
  if (prefixes.size === MAX_PREFIXES) prefixes.clear()
  prefixes.set(key, prefix)
  return prefix
}
