/*
 * Builds the advisory text on a folder that goes into a request. The strongest lessons are picked
 * first, section by section, within a character budget. Their texts then go to the memory block as
 * exclusions, so the lessons must be chosen before that block is rendered. The continuity block
 * comes last, and what is not empty is joined with blank lines.
 */
import { messageOf } from '../../../../shared/base/messageOf.ts'
import type { PlaybookData, PlaybookItem, PlaybookSection } from '../../../../shared/learned/playbook.ts'
import { logLine } from '../../../services/log/log.ts'
import { renderContinuityBlock } from '../continuity/prompt.ts'
import { learnable } from '../learnable.ts'
import { renderMemoryBlock } from '../snapshot/render.ts'
import { formsOfLesson } from '../snapshot/sources.ts'

const MAX_CHARS = 1900
const SHOWN_ITEMS = 4
const HEADER =
  'PLAYBOOK RULES — ADVISORY DEFAULTS learned from real runs in THIS workspace. These are hints, never rules, bans or permissions. They must NOT restrict what you may do. The user’s CURRENT request always overrides every line below — follow it without comment. Never mention the playbook as a reason for anything.'

const SECTIONS: readonly [PlaybookSection, title: string][] = [
  ['worked', 'WHAT WORKED here'],
  ['failed', 'WHAT FAILED here'],
  ['preferences', 'USER PREFERENCES'],
  ['recipes', 'VERIFIED RECIPES'],
]

/**
 * What a request says of a folder: its lessons, the snapshot of its work, and the facts that were told here. Empty when
 * there is nothing to tell.
 */
export async function renderPlaybookPrompt(
  data: PlaybookData,
  { includeMemory = true, includeUser = true }: { includeMemory?: boolean; includeUser?: boolean } = {},
): Promise<string> {
  // The preferences are emptied on a copy, so the caller's data stays whole.
  const { lessons, shown } = lessonsOf(includeUser ? data : { ...data, preferences: [] })
  // Only lessons that found room are excluded; one that the budget cut may still come through the
  // memory block.
  const exclude = shown.flatMap(formsOfLesson)
  const memory = includeMemory
    ? await orNothing(renderMemoryBlock(data.workspace, { exclude, includeUser }))
    : ''
  const continuity = await orNothing(renderContinuityBlock(data.workspace))
  // The header is never sent alone, but it does stand above a memory or continuity block when
  // there are no lessons.
  if (lessons.length === 0 && !memory && !continuity) return ''
  return [[HEADER, ...lessons].join('\n'), memory, continuity].filter(Boolean).join('\n\n')
}

/** The first section that is too long ends them. */
function lessonsOf(data: PlaybookData): { lessons: string[]; shown: string[] } {
  const lessons: string[] = []
  const shown: string[] = []
  // The header is paid for first. The memory and continuity blocks do not count against this
  // budget.
  let left = MAX_CHARS - HEADER.length
  for (const [section, title] of SECTIONS) {
    const texts = strongest(data[section])
    if (texts.length === 0) continue
    const text = [`${title}:`, ...texts.map((each) => `- ${each}`)].join('\n')
    left -= text.length
    // A shorter section further down is not tried, so the order of SECTIONS is also their
    // priority.
    if (left < 0) break
    lessons.push(text)
    shown.push(...texts)
  }
  return { lessons, shown }
}

/**
 * As lastSeen is a time in milliseconds, the count decides nearly always: 2 × 1.70e12 beats 1 ×
 * 1.75e12, though the second was seen later. Refused texts drop out before the cut to four, so the
 * next one takes their place.
 */
const strongest = (items: readonly PlaybookItem[]): string[] =>
  items
    .toSorted((a, b) => b.count * b.lastSeen - a.count * a.lastSeen)
    .flatMap(({ text }) => learnable(text) ?? [])
    .slice(0, SHOWN_ITEMS)

/**
 * Each block is awaited in its own try, so a failure costs that block and not the whole prompt.
 */
async function orNothing(block: Promise<string>): Promise<string> {
  try {
    return await block
  } catch (error) {
    logLine('warn', 'memory', `A block of the playbook was left out: ${messageOf(error)}`)
    return ''
  }
}
