import { pathToFileURL } from 'node:url'
import { afterAll, expect, test } from 'vitest'
import { builtScript } from '../main/agent/code/built.ts'
import type { JOBS } from '../main/agent/code/index/jobs.ts'
import { openThread } from '../main/services/worker.ts'

const thread = openThread<typeof JOBS>(pathToFileURL(builtScript('thread')))
afterAll(() => thread.end())

/** Each is read by a grammar of its own, which has to be there once the program is built. */
test.each([
  ['a.ts', 'function f() {}'],
  ['a.tsx', 'function f() { return <b /> }'],
  ['a.js', 'function f() {}'],
  ['a.py', 'def f(): pass'],
  ['a.go', 'func f() {}'],
  ['a.rs', 'fn f() {}'],
  ['a.java', 'enum E { A; void f() {} }'],
  ['a.cs', 'struct f {}'],
  ['a.cpp', 'int f() {}'],
  ['a.php', '<?php function f() {}'],
  ['a.rb', 'def f; end'],
  ['a.sh', 'f() { :; }'],
])('the built thread reads %s', async (path, text) => {
  expect(await thread.ask('symbols', { path, text })).toHaveLength(1)
})
