import { spawnSync } from 'node:child_process'
import { existsSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { tempFolder } from '../../test/support/tempFolder.ts'
import { singleInstance } from './instance.ts'

test('the first launch hears of a later one, which is told to go', async () => {
  const folder = tempFolder()
  const heard = vi.fn()
  expect(await singleInstance(folder, heard)).toBe(true)
  expect(await singleInstance(folder, () => {})).toBe(false)
  await vi.waitFor(() => expect(heard).toHaveBeenCalledOnce())
  expect(await singleInstance(tempFolder(), () => {})).toBe(true)
})

test.runIf(process.platform !== 'win32')(
  'of many launches at once, one takes over the socket of a program that died',
  async () => {
    const folder = tempFolder()
    const socket = join(folder, 'instance.sock')
    const dies = `require('net').createServer().listen(${JSON.stringify(socket)}, () => process.kill(process.pid, 9))`
    spawnSync(process.execPath, ['-e', dies])
    expect(existsSync(socket)).toBe(true)
    const launches = await Promise.all(Array.from({ length: 20 }, () => singleInstance(folder, () => {})))
    expect(launches.filter(Boolean)).toHaveLength(1)
    expect(await singleInstance(folder, () => {})).toBe(false)
    expect(readdirSync(folder)).toEqual(['instance.sock'])
  },
)
