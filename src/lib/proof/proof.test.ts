/*
 * Builds small conversations out of rows, collects their proof, and checks the counts, the kept
 * pictures, the walkthrough and the finished page. The helpers share one counter, which gives each
 * row an id and a timestamp of its own.
 */
import { expect, test } from 'vitest'
import type { ChatMessage } from '../../../shared/session.ts'
import { collectArtifacts } from './collect.ts'
import { proofFileName, proofPageHtml } from './page.ts'

const PICTURE = 'data:image/png;base64,AA=='
let no = 0
const row = (more: Partial<ChatMessage>): ChatMessage => {
  no += 1
  return { id: `r${no}`, role: 'tool', content: '', timestamp: no, ...more }
}
/**
 * Without a toolCallId the collector falls back to the id of the row.
 */
const call = (toolName: string, content = '', toolCallId?: string) =>
  row({ kind: 'tool_call', toolName, content, ...(toolCallId && { toolCallId }) })
const said = (content: string, more: Partial<ChatMessage> = {}) =>
  row({ role: 'assistant', content, ...more })
const shot = (tool: string, more: Partial<ChatMessage> = {}) => {
  // Read before call() raises the counter. Each shot adds two rows, so the next one gets another
  // id and its result finds its own call.
  const id = `c${no}`
  return [
    call(tool, '{}', id),
    row({ kind: 'tool_result', toolCallId: id, resultOk: true, images: [PICTURE], ...more }),
  ]
}

const collect = (rows: ChatMessage[], title = 'Lamp') =>
  collectArtifacts(
    { session: { id: 's', title }, rows, todos: [], model: 'opus', isArabic: false },
    Date.UTC(2026, 2, 1, 14, 5),
  )

// The torn content still counts as an edit but names no file. The first two paths become the same
// "src/a.ts" once the separator is turned and the blanks are trimmed, so the set keeps one. A
// command's path is not taken.
test('what the calls of a conversation count as', () => {
  const { stats, filesTouched } = collect([
    call('edit_file', '{"path":"src\\\\a.ts"}'),
    call('write_file', '{"path":" src/a.ts "}'),
    call('edit_file', 'torn {'),
    call('run_command', '{"path":"no file"}'),
    call('make_document', '{"path":"b.pdf"}'),
    call('mcp__github__search'),
    call('read_file', '{"path":"c.ts"}'),
  ])
  expect(stats).toEqual({ edits: 3, commands: 1, documents: 1, screenshots: 0, mcpCalls: 1 })
  expect(filesTouched).toEqual(['src/a.ts', 'b.pdf'])
})

// One screenshot and six read images make 7, of which 6 are kept. The failed shot, the web address
// and the picture of an editing tool do not count.
test('pictures count when they are there, and six are kept', () => {
  const { stats, screenshots } = collect([
    ...shot('screenshot'),
    ...shot('preview_screenshot', { resultOk: false }),
    ...shot('preview_screenshot', { images: ['https://example.com/who-reads-this.png'] }),
    ...shot('edit_file'),
    ...Array.from({ length: 6 }, () => shot('read_image')).flat(),
  ])
  expect([stats.screenshots, screenshots.length]).toEqual([7, 6])
  expect(screenshots.slice(0, 2).map(({ label }) => label)).toEqual(['screen', 'preview'])
})

// The search runs from the end and passes over the user's row, the model name without "/", and the
// text of 119 characters, one too short.
test('the last long answer of the agent is its walkthrough', () => {
  const long = 'w'.repeat(120)
  const { walkthrough } = collect([
    said(` ${long}\n`),
    said('x'.repeat(119)),
    said('{"card":1}'.repeat(20), { model: 'review' }),
    row({ role: 'user', content: 'u'.repeat(200) }),
  ])
  expect(walkthrough).toBe(long)
})

test('the page shows what it is given as text', () => {
  const data = collect([call('edit_file', '{"path":"<i>.ts"}')], '<b>x</b>')
  const page = proofPageHtml(
    { ...data, todos: [{ content: 'a & b', status: 'completed' }], walkthrough: 'one\n<script>' },
    'ar',
  )
  expect(page).toMatch(/^<!doctype html>\n<html lang="ar" dir="rtl">/)
  expect(page).toContain('<h1><bdi>&lt;b&gt;x&lt;/b&gt;</bdi></h1>')
  expect(page).toContain('one<br>&lt;script&gt;')
  expect(page).toContain('a &amp; b')
  // The page has <i> tags of its own, so the pattern asks for the one from the file name.
  // "undefined" or "null" would betray a missing value printed by the template.
  expect(page).not.toMatch(/<script|<i>\.ts|undefined|null/)
  expect(proofFileName(Date.UTC(2026, 2, 1, 14, 5, 59))).toBe('varova-proof-2026-03-01-14-05.html')
})
