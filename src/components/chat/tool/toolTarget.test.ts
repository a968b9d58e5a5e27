/*
 * Checks the plain functions behind a card without rendering one: what its head says, which
 * arguments count as paths, and what status and exit code a result has.
 */
import { expect, test } from 'vitest'
import { lookOf } from './looks.ts'
import { callStatus, exitCode } from './toolResult.ts'
import { isPathArgument, targetLine, toolTarget } from './toolTarget.ts'

// The chip stands in brackets. A path goes into the chip for an edit and into the text for a read.
// `search_grep` must name its pattern and not its folder. For `sys_info` the first argument
// present, `id`, holds no text, so the tool's own name is shown and `action` is not tried.
test.each<[string, Record<string, unknown>, string]>([
  ['edit_file', { path: '/w/src/my app.ts' }, 'EDIT [my app.ts]'],
  ['read_file', { path: '/w/src/app.ts' }, 'READ app.ts'],
  ['run_command', { command: 'cat a/b', path: '/w' }, 'RUN cat a/b'],
  ['grep', { pattern: 'src/.*' }, 'SEARCH src/.*'],
  ['web_search', { query: 'TCP/IP' }, 'SEARCH TCP/IP'],
  ['web_fetch', { url: 'https://example.org/a?b=1' }, 'BROWSER [example.org] /a?b=1'],
  ['browser_open', { url: 'https://example.org' }, 'BROWSER [example.org]'],
  ['browser_click', {}, 'BROWSER browser_click'],
  ['todo_write', { todos: [] }, 'PLAN todo_write'],
  ['image_generate', { prompt: 'a cat' }, 'CREATE a cat'],
  ['download_file', { url: 'https://example.org/a.zip' }, 'CREATE [a.zip]'],
  ['mcp__db__query', { query: 'select 1' }, 'MCP [db] select 1'],
  ['csv_read', { path: 'data/a.csv' }, 'READ a.csv'],
  ['search_grep', { path: 'src', pattern: 'a/b' }, 'SEARCH a/b'],
  ['move_path', { source: 'src/a.ts', dest: 'src/b.ts' }, 'MOVE [a.ts]'],
  ['delete_path', { path: 'src/a.ts' }, 'DELETE [a.ts]'],
  ['stop_process', { id: 'p-17' }, 'RUN stop_process'],
  ['sys_info', { id: 7, action: 'x' }, 'READ sys_info'],
  ['constructor', {}, 'READ constructor'],
])('the head of %s %j reads %s', (tool, args, head) => {
  const { chip, text } = targetLine(tool, toolTarget(tool, args))
  // Empty parts are dropped before joining, so a head with only a chip has no trailing space.
  expect([lookOf(tool).verb, chip && `[${chip}]`, text].filter(Boolean).join(' ')).toBe(head)
})

// `cwd` is a path by its key, whatever the value. Under another key the value decides: it needs a
// slash and no blanks, which rules out `and/or maybe`.
test.each([
  ['cwd', 'app', true],
  ['note', 'src/app.ts', true],
  ['note', 'and/or maybe', false],
  ['note', 'app', false],
])('argument %s with %j is a path: %s', (key, value, isPath) => {
  expect(isPathArgument(key, value)).toBe(isPath)
})

/**
 * The key is left out altogether when no outcome is given, as in a result that does not say how it
 * went.
 */
const result = (content: string, resultOk?: boolean) => ({
  id: 'r',
  role: 'tool' as const,
  content,
  timestamp: 1,
  ...(resultOk !== undefined && { resultOk }),
})

// The word `denied` counts only in a failure, so the third row is done. The fourth shows that the
// last code wins. The fifth is done without a code, as 0 is assumed only for an explicit success.
test.each([
  ['tests failed … exit: 2', false, 'error', '2'],
  ['bash: Permission denied', false, 'denied', undefined],
  ['access denied to bots', true, 'done', '0'],
  ['exit 0 was expected\n[exit code: -1]', false, 'error', '-1'],
  ['ok', undefined, 'done', undefined],
])('%j with ok %s is %s, exit %s', (content, ok, status, code) => {
  expect([callStatus(result(content, ok), false), exitCode(result(content, ok))]).toEqual([status, code])
})
