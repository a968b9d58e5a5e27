import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { ChatMessage } from '../../../../shared/session.ts'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { resolveImages } from './images.ts'
import { expandMentions } from './mentions.ts'
import { toProviderMessages } from './toProviderMessages.ts'

const row = (role: ChatMessage['role'], content: string, more: Partial<ChatMessage> = {}): ChatMessage => ({
  id: 'r',
  role,
  kind: 'text',
  content,
  timestamp: 0,
  ...more,
})
const call = (toolCallId: string, args = '{"a":1}') =>
  row('assistant', args, { kind: 'tool_call', toolCallId, toolName: 'task' })
const result = (toolCallId: string, resultOk = true) =>
  row('tool', `of ${toolCallId}`, { kind: 'tool_result', toolCallId, resultOk })

/** The conversation in short: "calls a b" and "a: its result". */
async function converted(...rows: ChatMessage[]): Promise<string[]> {
  return (await toProviderMessages(rows, '/nowhere')).map((message) => {
    if (message.role === 'user') return `user ${message.text}`
    if (message.role === 'tool_result')
      return `${message.callId}${message.isError ? ' failed' : ''}: ${message.content}`
    const calls = message.toolCalls?.map(({ id }) => id).join(' ')
    return ['says', message.text, calls && `calls ${calls}`].filter(Boolean).join(' ')
  })
}

const LOST = '[interrupted — no result recorded]'

test.each([
  [
    'a result stands right behind its call, whatever the page shows between them',
    [
      call('a'),
      row('assistant', 'working', { kind: 'notice' }),
      row('user', 'hurry'),
      result('a'),
      result('a'),
    ],
    ['says calls a', 'a: of a', 'user hurry'],
  ],
  [
    'calls in a row are one message, with the words before them',
    [
      row('assistant', 'Look:'),
      call('a'),
      call('b'),
      result('b', false),
      result('a'),
      call('c'),
      result('c'),
    ],
    ['says Look: calls a b', 'a: of a', 'b failed: of b', 'says calls c', 'c: of c'],
  ],
  [
    'words that came after an open call belong to its message',
    [call('a'), row('assistant', 'Looking.'), row('assistant', 'More.'), result('a')],
    ['says Looking. calls a', 'a: of a', 'says More.'],
  ],
  [
    'a call without any result was interrupted',
    [call('a'), call('b'), result('a'), row('user', ' '), row('user', 'next'), call('c')],
    ['says calls a b', 'a: of a', `b failed: ${LOST}`, 'user next', 'says calls c', `c failed: ${LOST}`],
  ],
  [
    'an id may come again in a later turn',
    [call('a'), result('a'), row('user', 'again'), call('a'), result('a', false)],
    ['says calls a', 'a: of a', 'user again', 'says calls a', 'a failed: of a'],
  ],
  [
    'errors of the page and results without a call are left out',
    [row('user', 'hi'), row('assistant', 'No key', { model: 'error' }), result('x'), row('system', 'x')],
    ['user hi'],
  ],
])('%s', async (_, rows, expected) => {
  expect(await converted(...rows)).toEqual(expected)
})

test('what the provider wants back comes with the turn as it was, also where its calls ran one by one', async () => {
  const kept = { by: 'gemini|x', parts: [{ text: 5 }, { call: 'a', own: { seal: 's' } }, { call: 'b' }] }
  const first = { ...call('a'), kept }
  const rows = [
    row('assistant', 'Look:'),
    row('user', 'hurry'),
    first,
    result('a'),
    call('b'),
    result('b'),
    call('b'),
    result('b'),
  ]
  expect(await converted(...rows)).toEqual([
    'says Look: calls a b',
    ...['a: of a', 'b: of b', 'user hurry', 'says calls b', 'b: of b'],
  ])
  const [whole, , , , later] = await toProviderMessages(rows, '/nowhere')
  expect(whole).toHaveProperty('kept', kept)
  expect(later).not.toHaveProperty('kept')
})

test('a picture of a saved result is no text', async () => {
  const dataUrl = 'data:image/png;base64,iVBORw0='
  const answer = { ...result('a'), content: JSON.stringify({ ok: true, path: 'a.png', dataUrl }) }
  expect((await toProviderMessages([call('a'), answer], '/nowhere'))[1]).toMatchObject({
    content: '{"ok":true,"path":"a.png"}',
    images: [dataUrl],
  })
})

test('a call without arguments has an empty object', async () => {
  const [message] = await toProviderMessages([call('a', '')], '/nowhere')
  expect(message).toEqual({ role: 'assistant', toolCalls: [{ id: 'a', name: 'task', args: '{}' }] })
})

test('files that the user names come with the message, those outside do not', async () => {
  const folder = tempFolder()
  const workspace = join(folder, 'project')
  mkdirSync(join(workspace, 'src'), { recursive: true })
  writeFileSync(join(workspace, 'a.txt'), 'A')
  writeFileSync(join(workspace, 'long.txt'), 'ä'.repeat(9000))
  writeFileSync(join(folder, 'secret.txt'), 'S')
  const expanded = async (text: string) => (await expandMentions(text, workspace)).text
  expect(await expanded('see @a.txt, and @a.txt!')).toBe('see @a.txt, and @a.txt!\n\n[File @a.txt]:\nA')
  expect(await expanded('@long.txt')).toBe(
    `@long.txt\n\n[File @long.txt]:\n${'ä'.repeat(8000)}\n… [truncated]`,
  )
  const nothing = `me@example.com @. @src @missing @../secret.txt @${join(folder, 'secret.txt')}`
  expect(await expanded(nothing)).toBe(nothing)
  for (let i = 0; i < 6; i++) writeFileSync(join(workspace, `${i}`), 'x')
  expect((await expanded('@0 @1 @2 @3 @4 @5')).match(/\[File/g)).toHaveLength(5)
  expect((await expanded('@0,@1،@2')).match(/\[File/g)).toHaveLength(3)
})

test.each([
  ['انظر @a.txt، ثم', 'a.txt'],
  ['看@a.txt。然后', 'a.txt'],
  ['`@a.txt`;', 'a.txt'],
  ['(@[id].ts)', '[id].ts'],
  ['@b(1).txt', 'b(1).txt'],
  ['@"my notes.txt" and more', 'my notes.txt'],
  ['@“my notes.txt”', 'my notes.txt'],
  ['@a.txt.bak', null],
])('%s names %s', async (text, name) => {
  const workspace = tempFolder()
  for (const file of ['a.txt', '[id].ts', 'b(1).txt', 'my notes.txt'])
    writeFileSync(join(workspace, file), 'A')
  const { text: expanded } = await expandMentions(text, workspace)
  expect(expanded).toBe(name === null ? text : `${text}\n\n[File @${name}]:\nA`)
})

const PNG = Buffer.from('89504e470d0a1a0a', 'hex')
const PNG_URL = `data:image/png;base64,${PNG.toString('base64')}`

test('of what is no text only the name comes with the message, and a picture goes along', async () => {
  const workspace = tempFolder()
  writeFileSync(join(workspace, 'a.bin'), 'a\0b')
  writeFileSync(join(workspace, 'logo.png'), PNG)
  expect(await toProviderMessages([row('user', '@a.bin @logo.png')], workspace)).toEqual([
    {
      role: 'user',
      text: '@a.bin @logo.png\n\n[File @a.bin]:\n(binary file, 3B)\n\n[File @logo.png]:\n(picture, 8B)',
      images: [PNG_URL],
    },
  ])
})

test('the first five pictures that can be had are sent', async () => {
  const workspace = tempFolder()
  writeFileSync(join(workspace, 'a.PNG'), PNG)
  writeFileSync(join(workspace, 'key.png'), 'KEY=abc')
  writeFileSync(join(workspace, 'big.png'), Buffer.alloc(5 * 1024 * 1024 + 1))
  writeFileSync(join(workspace, 'a.bmp'), 'bmp')
  const url = 'data:image/gif;base64,AAAA'
  const images = [
    '',
    7,
    'a.bmp',
    'big.png',
    'missing.png',
    'key.png',
    'a.PNG',
    join(workspace, 'a.PNG'),
    url,
    url,
    url,
    url,
  ]
  expect(await resolveImages(images, workspace)).toEqual([PNG_URL, PNG_URL, url, url, url])
})
