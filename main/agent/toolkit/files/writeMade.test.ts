import { chmodSync, readdirSync, statSync, symlinkSync, writeFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { toolWorkspace } from '../../../../test/support/toolWorkspace.ts'
import { createRunGates } from '../../gates/runGates.ts'
import { fail } from '../context.ts'
import { writeMade } from './writeMade.ts'

const card = { title: 'Make a picture', detail: 'of a cat', newText: '[picture]' }
const draw = async (path: string) => {
  writeFileSync(path, 'cat')
  return null
}

test('a file that a program has made stands in its place, with the rights of the old one', async () => {
  const { ctx, asked, at, text } = toolWorkspace({ 'real.png': 'dog' })
  // The gates must exist before the write, since writeMade looks them up by session and skips the
  // record when there are none.
  const gates = createRunGates(ctx.sessionId)
  chmodSync(at('real.png'), 0o640)
  // The destination is a link, so the bytes must land in real.png while a.png stays a link.
  symlinkSync('real.png', at('a.png'))
  for (const path of [at('a.png'), at('new/b.png')])
    expect(await writeMade({ ...card, path, overwrite: true }, draw, ctx)).toBeNull()
  expect([text('real.png'), text('new/b.png')]).toEqual(['cat', 'cat'])
  expect(statSync(at('real.png')).mode & 0o777).toBe(0o640)
  // The exact listing also proves that the temporary part was cleared away.
  expect(readdirSync(at('.')).sort()).toEqual(['a.png', 'new', 'real.png'])
  expect(asked).toMatchObject([
    { kind: 'write', detail: 'of a cat\nreplaces the existing file', payload: { path: at('a.png') } },
    { kind: 'write', detail: 'of a cat', payload: { newText: '[picture]' } },
  ])
  // The gates get the path that was asked for, not the target of the link.
  expect(gates.writes).toEqual([at('a.png'), at('new/b.png')])
})

test.each([
  ['the program fails', async () => fail('No cat.'), 'No cat.'],
  ['it makes nothing', async () => null, /^No file was made/],
  ['its file cannot be written', () => Promise.reject(new Error('disk full')), /disk full$/],
])('when %s, everything is as it was', async (_when, make, output) => {
  const { ctx, at, text } = toolWorkspace({ 'a.png': 'dog' })
  for (const path of ['a.png', 'new/b.png']) {
    const outcome = await writeMade({ ...card, path: at(path), overwrite: true }, make, ctx)
    expect(outcome).toEqual({ ok: false, output: expect.stringMatching(output) })
  }
  expect(text('a.png')).toBe('dog')
  // The folder "new" is missing because it is made only after the program has delivered its file.
  expect(readdirSync(at('.'))).toEqual(['a.png'])
})

test('nobody is asked about a file that may not be replaced, and one that came meanwhile stays', async () => {
  const { ctx, asked, at, put, text } = toolWorkspace({ 'a.png': 'dog' })
  const taken = await writeMade({ ...card, path: at('a.png'), overwrite: false }, draw, ctx)
  expect(taken?.output).toContain('already exists')
  expect(asked).toEqual([])
  // The bird appears after approval, while the program runs. No file was there before, so the
  // comparison of modification times differs and the write is dropped.
  const late = async (path: string) => {
    put('b.png', 'bird')
    return draw(path)
  }
  const changed = await writeMade({ ...card, path: at('b.png'), overwrite: true }, late, ctx)
  expect(changed?.output).toContain('changed meanwhile')
  expect(text('b.png')).toBe('bird')
})
