import { createHash } from 'node:crypto'
import { messageOf } from '../../../shared/base/messageOf.ts'
import type { FlowHit, FlowSuggestion, FlowsInfo } from '../../../shared/learned/flows.ts'
import { logLine } from '../log/log.ts'
import { flowsList, workspaceOrNone } from './flows.ts'
import { HIT_ORIGINAL_CAP, normalizeHitText } from './record.ts'
import { flowsIn, GLOBAL } from './stores.ts'

const SUGGEST_THRESHOLD = 3
const MAX_HITS = 200
const MAX_SUGGESTIONS = 8

/** A text without the secrets in it, or null when it is not to be kept at all. */
export type WithoutSecrets = (text: string) => string | null

/** Counts a request, and says whether it comes back so often that a flow would save typing. Never throws. */
export function flowsHit(
  raw: string,
  withoutSecrets: WithoutSecrets,
  workspace?: unknown,
  now = Date.now(),
): FlowHit {
  const clean = withoutSecrets(raw)?.trim() ?? ''
  const text = normalizeHitText(clean)
  if (!text) return { count: 0, suggest: false, text }
  const key = createHash('sha1').update(text).digest('hex').slice(0, 16)
  let suggest = false
  try {
    const isFlow = flowsList(workspace).some(
      ({ prompt }) => normalizeHitText(prompt) === normalizeHitText(raw),
    )
    const { hits } = GLOBAL.change((record) => {
      const known = record.hits.get(key)
      const count = (known?.count ?? 0) + 1
      suggest = !isFlow && count >= SUGGEST_THRESHOLD && (!known?.suggested || count % 5 === 0)
      const hit = {
        text,
        original: clean.slice(0, HIT_ORIGINAL_CAP),
        ...known,
        count,
        ...(suggest && { suggested: true as const }),
        updatedAt: now,
      }
      const others = [...record.hits].filter(([other]) => other !== key)
      const newest = others.sort(([, a], [, b]) => b.updatedAt - a.updatedAt).slice(0, MAX_HITS - 1)
      return { ...record, hits: new Map([[key, hit], ...newest]) }
    })
    return { count: hits.get(key)?.count ?? 0, suggest, text }
  } catch (error) {
    logLine('warn', 'flows', `a request could not be counted: ${messageOf(error)}`)
    return { count: 0, suggest: false, text }
  }
}

/** Requests that keep coming back and are no flow yet, the last sent first. */
export function flowsSuggestions(workspace?: unknown): FlowSuggestion[] {
  const saved = new Set(flowsList(workspace).map(({ prompt }) => normalizeHitText(prompt)))
  return [...GLOBAL.read().hits.values()]
    .filter(({ count, text }) => count >= SUGGEST_THRESHOLD && !saved.has(text))
    .sort((a, b) => b.updatedAt - a.updatedAt)
    .slice(0, MAX_SUGGESTIONS)
    .map(({ text, original, count, suggested }) => ({
      text,
      raw: original ?? text,
      count,
      suggested: suggested === true,
    }))
}

export function flowsInfo(workspace?: unknown): FlowsInfo {
  const { flows, hits } = GLOBAL.read()
  const folder = workspaceOrNone(workspace)
  const suggestions = flowsSuggestions(workspace)
  return {
    globalCount: flows.length,
    workspaceCount: folder ? flowsIn(folder).read().flows.length : 0,
    hitsTracked: hits.size,
    repeatedPrompts: suggestions.length,
    suggestionTexts: suggestions.map(({ raw }) => raw),
  }
}

/** They hold what was said, so they go with the conversations, or with what was forgotten. Tells how many went. */
export function forgetHits(isForgotten: (text: string) => boolean = () => true): number {
  const { hits } = GLOBAL.read()
  const kept = [...hits].filter(
    ([, { text, original }]) => !isForgotten(text) && !isForgotten(original ?? ''),
  )
  const removed = hits.size - kept.length
  if (removed > 0) GLOBAL.change((record) => ({ ...record, hits: new Map(kept) }))
  return removed
}
