/*
 * Checks both directions of the page's bridge by the JSON texts that cross it. A call on `varova`
 * goes out as an id, a channel and the arguments, and `answer` and `deliver` play the main half by
 * sending replies and pushes back. Requests carry a number as their id and notes a name such as
 * `menu`, which is how the helpers tell them apart. The page and its subscriptions last through
 * the tests; only `sent` is emptied before each.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import bridgeScript from '../../main/platform/page/bridge.js?raw'
import keysScript from '../../main/platform/page/keys.js?raw'
import { pageScript } from '../../main/platform/pageScript.ts'
import { PUSHES, QUIET, QUIET_PUSHES, REQUESTS } from '../../shared/bridge/index.ts'
import { openPage } from '../support/browser/index.ts'

/** The bridge's script in a real page, with a main half that only keeps notes of what it is sent. */
let page: Awaited<ReturnType<typeof openPage>>
beforeAll(async () => {
  page = await openPage('data:text/html,<a href="https://example.com/">away</a>')
  // `foreign` is added to the real requests to give the refusal test a member to call, and the two
  // accelerators are the ones that the keyboard tests press.
  const options = {
    binding: '__varova',
    requests: { ...REQUESTS, foreign: 'other:channel' },
    quiet: QUIET,
    pushes: PUSHES,
    quietPushes: QUIET_PUSHES,
    filePathChannel: 'plm:file:path',
    accelerators: ['CmdOrCtrl+K', 'CmdOrCtrl+Shift+V'],
  }
  // The order matters. The recorder has to stand under the binding's name before `installBridge`
  // runs, and `deliver` is taken from the same name afterwards, when it holds the function that
  // accepts texts for the page.
  await page.evaluate(`{
    window.sent = []
    window.__varova = (text) => sent.push(JSON.parse(text));
    ${pageScript([keysScript, bridgeScript], `installBridge(${JSON.stringify(options)})`)}
    window.deliver = __varova
    window.requests = () => sent.filter(([id]) => typeof id === 'number').map(([, ...rest]) => rest)
    window.notes = (name) => sent.filter(([id]) => id === name).map(([, value]) => value)
    window.answer = (ok, value) => deliver(JSON.stringify([[sent.at(-1)[0], ok, value]]))
  }`)
})
afterAll(() => page.end())
beforeEach(() => page.evaluate('sent.length = 0'))

// Each row is a call, then the channel and arguments that must leave the page. Trailing undefined
// arguments are dropped, while one before a given argument becomes null: `searchFiles(undefined,
// 'b')` sends null and 'b'. Log texts are cut at 4000 characters, and 'yes' is sent as true. For a
// text prompt the options win over it; a prompt given as an object ignores the second argument.
test.each([
  [`readFile('a')`, 'plm:fs:readFile', 'a'],
  [`searchFiles('a', undefined, undefined)`, 'plm:fs:searchFiles', 'a'],
  [`searchFiles(undefined, 'b')`, 'plm:fs:searchFiles', null, 'b'],
  [`createFile('a')`, 'plm:fs:createFile', 'a', ''],
  [`log(2, 'x'.repeat(10000))`, 'plm:log', 2, 'x'.repeat(4000)],
  [`log(2, { a: 1 })`, 'plm:log', 2, '[object Object]'],
  [`mcpPromptGet('id', 'name')`, 'plm:mcp:promptGet', 'id', 'name', {}],
  [`worktreeRemove('/r', 'n')`, 'plm:git:worktreeRemove', '/r', 'n', false],
  [`worktreeRemove('/r', 'n', 'yes')`, 'plm:git:worktreeRemove', '/r', 'n', true],
  [`dnaFeedback('up', 'note')`, 'plm:dna:feedback', { kind: 'up', note: 'note' }],
  [`dnaClear('all', '/w')`, 'plm:dna:clear', { scope: 'all', workspace: '/w' }],
  [`queueRemove('s', 'a')`, 'plm:queue:remove', 's', 'a'],
  [`aiComplete('a', { model: 'm' })`, 'plm:ai:complete', { prompt: 'a', model: 'm' }],
  [`aiComplete('a', { prompt: 'b' })`, 'plm:ai:complete', { prompt: 'b' }],
  [`aiComplete({ prompt: 'c' }, { prompt: 'd' })`, 'plm:ai:complete', { prompt: 'c' }],
])('varova.%s', async (call, ...sent) => {
  // The comma drops the promise of the call, which nobody answers here, and returns what was
  // recorded.
  expect(await page.evaluate(`varova.${call}, requests()`)).toEqual([sent])
})

// Asked with a text, the call gives the bare text or throws the reply's error; asked with an
// object, it hands the reply over as it is, even with `ok` false. Only a request that itself
// failed rejects in both forms.
test.each([
  [`'a'`, true, { ok: true, text: 'done' }, 'done'],
  [`'a'`, true, { ok: true }, ''],
  [`'a'`, true, { ok: false, error: 'no_model: pick one' }, 'Error: no_model: pick one'],
  [`'a'`, true, { ok: false }, 'Error: aiComplete failed'],
  [`{}`, true, { ok: false, error: 'no_model' }, { ok: false, error: 'no_model' }],
  [`{}`, false, 'UNTRUSTED_SENDER', 'Error: UNTRUSTED_SENDER'],
])('aiComplete(%s), answered %s %o', async (asked, ok, reply, outcome) => {
  // `answer` replies to the last message sent, so it has to follow the call directly. The block's
  // last value is the promise, and its outcome is what comes back.
  const result = await page.evaluate(`{
    const result = varova.aiComplete(${asked}).catch(String)
    answer(${ok}, ${JSON.stringify(reply)})
    result
  }`)
  expect(result).toEqual(outcome)
})

test('a foreign channel is refused before anything leaves the page', async () => {
  expect(await page.evaluate('varova.foreign().catch(String)')).toBe('Error: CHANNEL_FORBIDDEN')
  expect(await page.evaluate('requests()')).toEqual([])
})

test('every subscription hears each push once, until it ends; one that fails holds up no other', async () => {
  // The same function is subscribed twice, behind one that throws. 'first' is therefore heard
  // twice; after `end` only one subscription is left, and ending it again must not take the other
  // away, so 'second' is heard once. The terminal's push in the same delivery reaches none of
  // them.
  const heard = await page.evaluate(`{
    const heard = []
    const hear = (value) => heard.push(value)
    varova.onMenu(() => { throw new Error('broken') })
    const end = varova.onMenu(hear)
    varova.onMenu(hear)
    const push = (value) => deliver(JSON.stringify([['plm:menu', value], ['plm:term:data', 'other']]))
    push('first')
    end()
    end()
    push('second')
    heard
  }`)
  expect(heard).toEqual(['first', 'first', 'second'])
})

test('the menu gets the keys that the page has no use for', async () => {
  await page.press('Control+k')
  await page.press('Control+Shift+V')
  // This listener claims one key press for the page, so the third press must not become a third
  // note.
  await page.evaluate(`addEventListener('keydown', (event) => event.preventDefault(), { once: true })`)
  await page.press('Control+k')
  expect(await page.evaluate(`notes('menu')`)).toEqual(['CmdOrCtrl+K', 'CmdOrCtrl+Shift+V'])
})

// The key's own letter matches no accelerator, but its code, KeyK, names the place of the K.
test('on a keyboard without Latin letters the key counts by its place', async () => {
  await page.evaluate(`document.body.dispatchEvent(
    new KeyboardEvent('keydown', { key: 'ن', code: 'KeyK', ctrlKey: true, bubbles: true }))`)
  expect(await page.evaluate(`notes('menu')`)).toEqual(['CmdOrCtrl+K'])
})

test('whatever leads out of the page is handed on', async () => {
  await page.evaluate(`window.open('https://example.org/')`)
  await page.click('a')
  expect(await page.evaluate(`notes('open')`)).toEqual(['https://example.org/', 'https://example.com/'])
  // The link was clicked, yet the page is still the data: document, so it was reported and not
  // followed.
  expect(await page.evaluate('location.protocol')).toBe('data:')
})
