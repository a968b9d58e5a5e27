/*
 * Runs the rule collector and the policy reader against real files in a temporary workspace. The
 * cases cover the order and cutting of the rules, the refresh after a change, damaged policies and
 * the matching of command patterns.
 */
import { mkdirSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { firstPolicyMatch, loadProjectPolicy } from '../../services/safety/projectPolicy.ts'
import { collectProjectRules } from './projectRules.ts'

let workspace: string
// A new folder for each test keeps files, and anything cached by workspace path, from leaking into
// the next one.
beforeEach(() => {
  workspace = tempFolder()
  mkdirSync(join(workspace, '.varova', 'rules'), { recursive: true })
})

const write = (name: string, text: string) => writeFileSync(join(workspace, name), text)
const writePolicy = (policy: unknown) => write('.varova/policy.json', JSON.stringify(policy))

test('the rules come in their order, with those of the policy at the end', () => {
  // A file of nothing but whitespace gets no heading in the result.
  write('AGENTS.md', ' \n')
  write('CLAUDE.md', `${'a'.repeat(5000)}`)
  write('.varova/rules/style.md', 'Use tabs.\n')
  // Comes before style.md because sorting goes by character code, where capitals precede small
  // letters; the extension counts in either case.
  write('.varova/rules/Tests.MD', 'Write tests.')
  write('.varova/rules/notes.txt', 'Not a rule.')
  writePolicy({ instructions: ' Ask before deploying. ' })
  expect(collectProjectRules(workspace)).toBe(
    [
      `--- rule file: CLAUDE.md ---\n${'a'.repeat(4000)}\n… [truncated]`,
      `--- rule file: ${join('.varova', 'rules', 'Tests.MD')} ---\nWrite tests.`,
      `--- rule file: ${join('.varova', 'rules', 'style.md')} ---\nUse tabs.`,
      '--- command policy (.varova/policy.json) ---\nAsk before deploying.',
    ].join('\n\n'),
  )
})

test('together they have room for 16,000 characters', () => {
  // Three files of 4000 and one of 3000 use up 15,000, which leaves 1000 for the last file and
  // nothing for the policy. The $ in the pattern proves that no policy text follows.
  for (const name of ['a', 'b', 'c']) write(`.varova/rules/${name}.md`, name.repeat(4000))
  write('.varova/rules/d.md', 'd'.repeat(3000))
  write('.varova/rules/e.md', 'e'.repeat(4000))
  writePolicy({ instructions: 'No room.' })
  expect(collectProjectRules(workspace)).toMatch(/---\ne{1000}\n… \[truncated\]$/)
})

test('a changed file counts at once', () => {
  write('AGENTS.md', 'old')
  expect(collectProjectRules(workspace)).toContain('old')
  write('AGENTS.md', 'new')
  // Both texts have three characters and the time is set back to 1970, so neither the size nor a
  // test for a newer time would notice the change.
  utimesSync(join(workspace, 'AGENTS.md'), 1, 1)
  expect(collectProjectRules(workspace)).toContain('new')
})

test('a policy is read with care, and a damaged one is named', () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  expect(loadProjectPolicy(workspace)).toBeNull()
  // Entries that are not text or are empty drop out, the rest are trimmed, and instructions of the
  // wrong type become empty text, all without a warning.
  writePolicy({ deny: [' git push ', 7, ''], instructions: 1 })
  expect(loadProjectPolicy(workspace)).toEqual({ deny: ['git push'], instructions: '' })
  expect(warn).not.toHaveBeenCalled()
  // Valid JSON, but not an object, so it counts as malformed.
  write('.varova/policy.json', 'null')
  expect(loadProjectPolicy(workspace)).toBeNull()
  expect(warn).toHaveBeenCalledWith(expect.stringContaining('ignoring malformed .varova/policy.json: '))
})

// Patterns ignore case and match anywhere in the command. A dot stands for itself, and a star
// spans any text within one line but not a line break; "a*a" needs two separate letters.
test.each([
  ['GIT push', 'cd a && git PUSH origin', true],
  ['a.b', 'run axb', false],
  ['npm*publish', 'npm --tag next publish', true],
  ['npm*publish', 'npm test\necho publish', false],
  ['a*a', 'a', false],
  ['*', 'anything', true],
])('the pattern %s and the command %s: %s', (pattern, command, matches) => {
  // The entry in front never matches, so the result must be the pattern that did and not just the
  // first in the list.
  expect(firstPolicyMatch(command, ['never this', pattern])).toBe(matches ? pattern : undefined)
})
