import { existsSync } from 'node:fs'
import { resolve } from 'node:path'
import { isTyped } from '../../../shared/run/rows.ts'
import type { ChatMessage } from '../../../shared/session.ts'
import { QUEUE_MSG_PREFIX, STEER_NOTE_PREFIX } from '../prompts/engineTexts.ts'
import type { ProviderMessage } from '../providers/types.ts'

/*
 * What an answer says of itself, read from its words alone. `\b` and `\w` know no Arabic letters, so those forms match
 * anywhere.
 */

/** The model says that it cannot do the task. */
export const REFUSAL_RE =
  /\b(?:i can['’]?t|i can ?not|i['’]?m unable|unable to|i don['’]?t have (?:access|the (?:tools|capability|ability))|not able to|cannot assist|i lack (?:the|access))\b|(?:\bnot|n['’]t|\bdont|\bdonot|\bcannot)\s+have the (?:necessary|required) tools\b|لا أستطيع|لا [اأ]قدر|لا أملك|لا يمكنني|غير قادر|لا أعرف كيف/i

const APPLY_VERB =
  /\b(?:write|create|build|make|implement|code|add|fix|update|refactor|apply|generate|install|run|modify|change|delete|remove|edit|append|insert|save|deploy)\b|اكتب|[أا]نشئ|[اأ]صنع|[اأ]ضف|أصلح|صلح|عدّل|عدل|نفّذ|نفذ|شغّل|شغل|احذف|حدّث|حدث|طبّق|طبق|ارفع|نصّب/i
const QUESTION_WORD =
  /^(?:(?:what|why|how|when|where|who|whom|whose|which|can|could|should|would|will|shall|is|are|am|was|were|do|does|did|isn['’]t|aren['’]t|don['’]t|doesn['’]t|didn['’]t|explain|describe|tell|list|show)\b|هل|ما|متى|لماذا|ليه|كيف|[اإ]زاي|[أا]ين|من|شنو|وش|[اإ]يه)/i

/** Tells a question from a task. One that names something to do counts as a task. */
export function looksLikeQuestion(text: string): boolean {
  const ask = text.trim()
  if (ask === '' || APPLY_VERB.test(ask)) return false
  return QUESTION_WORD.test(ask) || /[?؟]/.test(ask)
}

/** Both fences count. */
const MIN_LINES = 7

/** Whether the text shows a piece of code that is worth a file. */
export const hasUnappliedCode = (text: string): boolean =>
  (text.match(/```[^\n]*\n[\s\S]*?\n```/g) ?? []).some((block) => block.split('\n').length >= MIN_LINES)

export const isBareDoneClaim = (text: string): boolean => /^\s*(?:DONE|GOAL_COMPLETE)[.!]?\s*$/i.test(text)

const HONEST_NEGATION_RE =
  /\b(?:no|not|never|failed|failure|cannot|can['’]t|couldn['’]t|could\s+not|didn['’]t|did\s+not|wasn['’]t|was\s+not|weren['’]t|were\s+not|haven['’]t|have\s+not|hasn['’]t|unable|blocked)\b|لم|لا|فشل|تعذر|غير\s+قادر/i
const WORK_CLAIM_RE =
  /\b(?:created|built|wrote|written|made|implemented|added|generated|saved|produced|delivered|completed|finished|uploaded|installed)\b|تم (?:إنشاء|بناء|كتابة|حفظ|إضافة|توليد|إنجاز)|أنشأت|بنيت|كتبت|حفظت|أضفت|أنجزت|ولّدت/i

/** Whether the text says that something was made, and admits nothing. */
export const claimsWorkDone = (text: string): boolean =>
  !HONEST_NEGATION_RE.test(text) && WORK_CLAIM_RE.test(text)

const CLAIMED_PATH =
  /(?<=^|[\s(["'`])(?:[a-z]:[\\/])?[\w@.\-/\\]+\.(?:html|htm|css|js|jsx|ts|tsx|json|md|txt|py|go|rs|java|cpp|h|rb|php|sh|svg|png|jpg|jpeg|gif|webp|pdf|doc|docx|csv|xml|yml|yaml|toml|sql|vue|svelte|ipynb)\b/i
/** Named like files, and none. */
const PRODUCT = /^(?:alpine|chart|d3|discord|ember|express|next|node|nuxt|p5|react|three|vue)\.js$/i

/** The first file that the text names and that is not there; null when all are. */
export function firstMissingClaimedPath(text: string, workspace: string): string | null {
  const paths = text.match(new RegExp(CLAIMED_PATH, 'gi')) ?? []
  return paths.find((path) => !PRODUCT.test(path) && !existsSync(resolve(workspace, path))) ?? null
}

/**
 * What the user wants, in their own words, whatever the engine has said since. What they sent while the agent worked
 * stands in its conversation alone, behind the row that began the run.
 */
export function lastUserAsk(rows: readonly ChatMessage[], messages: readonly ProviderMessage[]): string {
  const typed = rows.findLast(isTyped)?.content ?? ''
  for (const message of messages.toReversed()) {
    if (message.role !== 'user') continue
    const prefix = SENT_MEANWHILE.find((each) => message.text.startsWith(each))
    if (prefix) return message.text.slice(prefix.length)
    if (message.text.startsWith(typed)) break
  }
  return typed
}

const SENT_MEANWHILE = [QUEUE_MSG_PREFIX, STEER_NOTE_PREFIX]
