/*
 * Turns a playbook into Markdown and reads such Markdown back into a playbook. The two directions
 * depend on each other: headings, the version line, the placeholder and the suffix with the count
 * are written in one and recognised in the other, so a change to either needs its counterpart. The
 * parser collects loose values and leaves it to `playbookIn` to make a record of them.
 */
import type { PlaybookData, PlaybookItem, PlaybookSection } from '../../../../shared/learned/playbook.ts'
import { MAX_ITEMS, PLAYBOOK_SECTIONS, playbookIn } from './record.ts'

/**
 * `HEADING` has to accept each of these titles, or a rendered section would not be read back.
 */
const TITLES: Record<PlaybookSection, string> = {
  worked: 'What worked',
  failed: 'What failed',
  preferences: 'User preferences',
  recipes: 'Verified recipes',
}
const LATEST = 'Latest learning'
const NOTHING = '_(nothing learned yet)_'

/** The playbook for people to read. */
export function renderPlaybookMarkdown(data: PlaybookData): string {
  const day = new Date(data.updatedAt || Date.now())
  // `toISOString` throws on an invalid date, so that case is caught first.
  const date = Number.isNaN(day.getTime()) ? 'unknown' : day.toISOString().slice(0, 10)
  const lines = [
    '# VAVEDI Living Playbook',
    '',
    `> Self-updating field guide for this workspace. Version ${data.version} · ${date}`,
    '> Written by VAVEDI after real runs. Advisory defaults — the current request always wins.',
    '',
  ]
  for (const section of PLAYBOOK_SECTIONS) {
    const items = data[section].slice(0, MAX_ITEMS).map(lineOf)
    lines.push(`## ${TITLES[section]}`, ...(items.length > 0 ? items : [`- ${NOTHING}`]), '')
  }
  if (data.lastLearned) lines.push(`## ${LATEST}`, `- ${data.lastLearned}`, '')
  return lines.join('\n')
}

const lineOf = ({ text, count }: PlaybookItem): string =>
  `- ${text}${count > 1 ? `  _(reinforced ×${count})_` : ''}`

const HEADING =
  /^##\s+(?:worked|failed|preferences|recipes|what worked|what failed|user preferences|verified recipes)\b/i

/** Reads such a text back, as people have left it, or written it themselves. */
export function parsePlaybookMarkdown(text: string, workspace: string): PlaybookData | null {
  // The first form is for people who write `version: 7`, the second finds the version in the
  // quoted line that the renderer makes.
  const version = /^version\s*:\s*(\d+)/im.exec(text) ?? /^> .*\bVersion (\d+) · /m.exec(text)
  const found: Record<PlaybookSection, object[]> = { worked: [], failed: [], preferences: [], recipes: [] }
  let lastLearned = ''
  let open: PlaybookSection | 'latest' | null = null
  for (const line of text.split(/\r?\n/).map((each) => each.trim())) {
    if (HEADING.test(line)) open = sectionOf(line.toLowerCase())
    else if (line === `## ${LATEST}`) open = 'latest'
    else if (line === '---' || /^#\s/.test(line)) open = null
    const item = open && /^[-*]\s+(.+)/.exec(line)?.[1]
    // The placeholder of an empty section would otherwise come back as a lesson.
    if (!open || !item || item === NOTHING) continue
    if (open === 'latest') lastLearned = item
    else found[open].push(itemOf(item))
  }
  return playbookIn({ version: version?.[1], ...found, lastLearned }, workspace)
}

function sectionOf(heading: string): PlaybookSection {
  // Asked before "worked", so that "## Failed: what worked before" opens the failures.
  if (heading.includes('failed')) return 'failed'
  if (heading.includes('worked')) return 'worked'
  return heading.includes('prefer') ? 'preferences' : 'recipes'
}

function itemOf(line: string): object {
  // "Run pnpm test  _(reinforced ×2)_" gives the text "Run pnpm test" and the count 2. Without a
  // match the suffix is empty, the text stays whole and the count is 1.
  const [suffix, count] = /\s*_\(reinforced ×(\d+)\)_$/.exec(line) ?? ['']
  return { text: line.slice(0, line.length - suffix.length), count: Number(count ?? 1) }
}
