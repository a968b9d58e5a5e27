import { expect, test } from 'vitest'
import { toolWorkspace } from '../../../test/support/toolWorkspace.ts'
import { checkUi } from './report.ts'
import { resolveTarget } from './target.ts'

test.each([
  ['site', '/site/index.html'],
  ['a.HTM', '/a.HTM'],
  ['a.css', null],
  ['empty', null],
  ['missing.html', null],
  [' ', null],
])('what "%s" means in a workspace', async (path, end) => {
  const { ctx } = toolWorkspace({ 'site/index.html': '', 'a.HTM': '', 'a.css': '', 'empty/b.html': '' })
  expect(await resolveTarget(path, ctx)).toBe(end && `file://${ctx.workspace}${end}`)
})

test.each([
  ['http://localhost:5173', [], true],
  ['http://10.0.0.5/', [], false],
  ['http://printer.local/', [], false],
  ['http://inside.example/', ['93.184.216.34', '192.168.1.2'], false],
  ['http://outside.example/', ['93.184.216.34'], true],
])('%s, at %j, may be looked at: %s', async (url, addresses, allowed) => {
  const lookUp = async () => addresses.map((address) => ({ address }))
  const asker = { workspace: '/', fullAccess: false, lookUp }
  expect(await resolveTarget(url, asker)).toBe(allowed ? new URL(url).href : null)
  expect(await resolveTarget(url, { ...asker, fullAccess: true })).toBe(new URL(url).href)
})

test('a page that is not there fails only a turn that has written something', async () => {
  const { ctx, call } = toolWorkspace()
  const check = () => checkUi('index.html', ctx)
  expect(await check()).toMatch(
    /^UI quality report — index\.html\nviewports checked: none\nRESULT: PASS \(skipped\)/,
  )
  await call('write_file', { path: 'a.txt', content: 'a' })
  expect(await check()).toMatch(/^ERROR: could not resolve the target\./)
})
