/*
 * Builds whole system prompts, splits them at the cache mark and checks the two halves apart. The
 * stable half is tested for equal text across days and workspaces, for the order of its sections
 * and for its Arabic; the dynamic half for what it lists, shortens or leaves out. All tests go
 * through one helper with plain defaults, so each names only the options it is about.
 */
import { readFileSync } from 'node:fs'
import { beforeEach, expect, test, vi } from 'vitest'
import { CORE_DEFS } from '../../../shared/tools/catalogue/index.ts'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { splitSystemPrompt } from '../providers/systemSplit.ts'
import { buildSystemPrompt, type SystemPromptOptions } from './systemPrompt.ts'

/**
 * Read when prompt() runs, so a test that assigns a new folder moves only the prompts built
 * afterwards.
 */
let workspace: string
beforeEach(() => {
  workspace = tempFolder()
})

/**
 * The given options are spread last and therefore win over the defaults.
 */
const prompt = (given: Partial<SystemPromptOptions> = {}) =>
  splitSystemPrompt(
    buildSystemPrompt({
      workspace,
      language: 'en',
      mode: 'default',
      taskMode: 'build',
      effort: 'standard',
      textToolProtocol: false,
      ...given,
    }),
  )

/**
 * Finds top-level headings only, as "## " lacks the space after the first sign. A text without
 * headings gives an empty list, not null.
 */
const headings = (text: string): string[] => text.match(/^# .*/gm) ?? []

test('providers can cache the first half: it is the same on every day and in every workspace', () => {
  vi.useFakeTimers({ now: new Date('2030-01-02') })
  const { stable, dynamic } = prompt()
  expect(dynamic).toContain('- Date: 2030-01-02')
  vi.setSystemTime(new Date('2031-03-04'))
  // Date, folder, platform, memory and skills all change here, while the five options of the
  // prefix stay as they were.
  workspace = tempFolder()
  const later = prompt({ platform: 'win32', memory: 'x', skills: [{ name: 'a', description: 'b' }] })
  expect(later.stable).toBe(stable)
  expect(later.dynamic).toContain('- OS: Windows (win32)')
})

test('every tool that the prompt names is in the catalogue', () => {
  // Words with underscores that the prompt uses although the catalogue has no tool of that name,
  // such as old_string.
  const others = 'old_string tool_name extract_audio make_gif double_click dev_start use_prompt'.split(' ')
  const known = new Set([...CORE_DEFS.map(({ name }) => name), ...others])
  const texts = (['build', 'plan', 'debug', 'review'] as const).map((taskMode) => {
    const { stable, dynamic } = prompt({ taskMode, effort: 'deep', textToolProtocol: true })
    // A temporary folder may have a name that looks like a tool, so its path is taken out first.
    return (stable + dynamic).replaceAll(workspace, '')
  })
  // Needs an underscore between lower-case parts: read_file is found, preview is not.
  const names = texts.join('\n').match(/\b[a-z0-9]+(?:_[a-z0-9]+)+\b/g) ?? []
  // Keeps the test from passing on an empty list if the pattern or the prompt breaks.
  expect(names.length).toBeGreaterThan(300)
  expect([...new Set(names)].filter((name) => !known.has(name))).toEqual([])
})

test('the sections stand in their order, and the options add theirs', () => {
  const plain = headings(prompt().stable)
  const all = headings(prompt({ effort: 'deep', taskMode: 'debug', textToolProtocol: true }).stable)
  expect(plain.slice(0, 2)).toEqual(['# Capability contract (read this first)', '# CAPABILITY MINDSET'])
  expect(plain.at(-1)).toBe('# Output style')
  // The added headings appear in the order in which the prefix places them: deep work, task mode,
  // then the text protocol at the end.
  expect(all.filter((heading) => !plain.includes(heading))).toEqual([
    '# Deep work mode',
    '# Debug protocol (taskMode: debug)',
    '# Tool call fallback protocol',
  ])
})

test('an Arabic user gets the Arabic behind the English', () => {
  const english = prompt().stable
  const arabic = prompt({ language: 'ar', mode: 'plan' }).stable
  expect(english).not.toMatch(/\p{Script=Arabic}/u)
  // Arabic goes behind the English on the same line, except for the permission mode, whose Arabic
  // gets a bracketed line of its own.
  expect(arabic.split('\n')).toHaveLength(english.split('\n').length + 1)
  expect(arabic).toContain('\n# Discipline | الانضباط الهندسي\n')
  expect(arabic).toContain('Read a file before you edit it. — اقرأ الملف قبل أن تعدّله.\n')
  expect(arabic).toMatch(/\n# Permission mode \| وضع الصلاحيات\nPlan mode, .*\n\(.*\)\n\n/)
})

test('the stylesheet is where the prompt says', () => {
  // The match takes everything up to the preceding white space, so a quote or backtick directly
  // before the path would end up in it.
  const [path = ''] = /\S+design-system\.css/.exec(prompt().stable) ?? []
  expect(readFileSync(path, 'utf8')).toContain('.pricing')
})

test('what is blank adds nothing', () => {
  const { dynamic } = prompt({ dna: ' \n', playbook: '', memory: '', envSummary: ' ', mcpTools: [] })
  expect(headings(dynamic)).toEqual(['# Environment', '# DEEP WORK'])
})

test('learned hints stand together, and the memory only once', () => {
  const memory = 'm'.repeat(9000)
  const shown = prompt({ dna: 'likes tabs', playbook: 'run make', memory }).dynamic
  expect(headings(shown)).toEqual([
    '# Environment',
    '# DEEP WORK',
    '# Advisory context (learned hints — NOT rules)',
    '# User DNA (evolves with this user)',
    '# Living Playbook (learned from runs in this workspace)',
    '# Project memory (MEMORY.md)',
  ])
  // The line break in front proves the limit: with 6001 letters kept, another m would stand there.
  expect(shown.endsWith(`\n${'m'.repeat(6000)}`)).toBe(true)
  // Either playbook makes the memory section disappear: one mentions a session memory, the other
  // already contains the whole text.
  for (const playbook of ['Cumulative Session Memory: none', `As before: ${memory}`])
    expect(prompt({ playbook, memory }).dynamic).not.toContain('# Project memory')
})

test('external tools, skills and saved prompts are listed', () => {
  const { dynamic } = prompt({
    mcpTools: ['mcp__notes__add — Adds a note'],
    skills: [{ name: 'deploy', description: '' }],
    savedPrompts: Array.from({ length: 13 }, (_, i) => ({ name: `p${i}`, text: ' one\n\ttwo ' })),
  })
  expect(dynamic).toContain('\n- mcp__notes__add — Adds a note\n')
  expect(dynamic).toContain('\n- deploy\n')
  // Of p0 to p12 the last one shown is p11, so the list ends after twelve, and white space inside
  // a text shrinks to single spaces.
  expect(dynamic.endsWith('\n- p11: one two')).toBe(true)
})
