/*
 * Puts one typed message through `resolveSlash` and checks both outcomes: the run goes on with the
 * message as it was or with a command's text in its place, or it ends at once with a fixed series
 * of events.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { testRun } from '../../../../test/support/testRun.ts'
import { getSessionTaskMode } from '../session/modes.ts'
import { resolveSlash } from './slash.ts'

/** A run that was asked for this, in a workspace with the command "ship". */
function asked(content: string) {
  vi.stubEnv('VAROVA_HOME', tempFolder())
  const workspace = tempFolder()
  mkdirSync(join(workspace, '.varova/commands'), { recursive: true })
  writeFileSync(join(workspace, '.varova/commands/ship.md'), 'Ship $ARGUMENTS')
  const { run, events } = testRun({ workspace })
  const typed = { id: '1', role: 'user' as const, content, images: ['data:,'], timestamp: 1 }
  run.params.messages = [typed]
  const goesOn = resolveSlash(run)
  // `sent` has to be read after the call, since `resolveSlash` gives the run new params instead of
  // changing the typed message.
  return { run, events, typed, goesOn, sent: run.params.messages[0] }
}

// A name must be followed by a space or the end, so "/usr/bin/node" is plain text. The one-line
// "/ship" is expanded by the dispatcher; the one with a line break is expanded in the second step,
// which adds the closing note.
test.each([
  ['Do it.', 'Do it.'],
  ['/usr/bin/node fails', '/usr/bin/node fails'],
  ['/ship api  prod', 'Ship api  prod'],
  ['/ship api\nand web', 'Ship api\nand web\n\n[custom command: /ship]'],
])('the model is sent for %j: %j', (content, expected) => {
  const { goesOn, events, sent, typed } = asked(content)
  expect([goesOn, events]).toEqual([true, []])
  expect(sent).toEqual({ ...typed, content: expected })
  expect(typed.content).toBe(content)
})

const END = [
  { type: 'command_answered' },
  { type: 'task_report', outcome: 'completed' },
  { type: 'turn_end' },
]

// "/shipp" already fails in the dispatcher, while "/none" with its line break gets as far as the
// second lookup and therefore also emits `message_end`.
test.each([
  ['/shipp', [{ type: 'sys_notice', kind: 'sys' }, ...END], 'Slash command not recognized'],
  [
    '/debug it',
    [{ type: 'sys_notice', kind: 'mode' }, { type: 'task_mode', taskMode: 'debug' }, ...END],
    'Task mode',
  ],
  [
    '/none a\nb',
    [{ type: 'sys_notice', kind: 'cmd' }, { type: 'message_end' }, ...END],
    "Unknown command '/none'",
  ],
])('%j is answered without a model', (content, expected, summary) => {
  const { goesOn, events, run } = asked(content)
  expect(goesOn).toBe(false)
  expect(events).toMatchObject(expected)
  // Second from the end is the `task_report`, which carries the note as its summary.
  expect(events.at(-2)).toMatchObject({ summary: expect.stringContaining(summary) })
  expect(getSessionTaskMode(run.params.sessionId)).toBe(content.startsWith('/debug') ? 'debug' : 'build')
})
