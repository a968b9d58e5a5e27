import { spawnSync } from 'node:child_process'
import { linkSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder.ts'

/** A function, its module, and the file that it is to fill. */
const WRITERS = [
  ['writeAtomic', 'atomicWrite.ts', 'settings'],
  ['writeAtomicSync', 'atomicWrite.ts', 'rules'],
  ['replaceFile', 'replaceFile.ts', 'source'],
  // Written where it stands.
  ['replaceFile', 'replaceFile.ts', 'linked'],
]

/** Lets each writer fill its file, and prints why it could not. */
const SCRIPT = `
  import { runnerImport } from 'vite'
  // The system also sends a signal, which a full disk does not.
  process.on('SIGXFSZ', () => {})
  const [here, folder] = process.argv.slice(1)
  for (const [name, module, file] of ${JSON.stringify(WRITERS)}) {
    const writers = await runnerImport(here + '/' + module, { configFile: false, logLevel: 'error' })
    try { await writers.module[name](folder + '/' + file, 'new'.repeat(20_000)) } catch ({ code }) { console.log(code) }
  }`

test.skipIf(process.platform === 'win32')('a full disk leaves every file as it was, and is told', () => {
  const folder = tempFolder()
  const names = WRITERS.map(([, , name = '']) => name)
  for (const name of names) writeFileSync(join(folder, name), 'the old text')
  linkSync(join(folder, 'linked'), join(tempFolder(), 'other name'))
  // Files that cannot grow: the system takes a part of the text and refuses the rest, as a full disk does.
  const node = [process.execPath, '--input-type=module', '--eval', SCRIPT, import.meta.dirname, folder]
  const env = { ...process.env, VAVEDI_TEST_USERDATA: tempFolder() }
  const script = 'ulimit -f 8; exec "$0" "$@"'
  const { stdout } = spawnSync('sh', ['-c', script, ...node], { encoding: 'utf8', env })
  expect(stdout).toBe('EFBIG\n'.repeat(WRITERS.length))
  expect(names.map((name) => readFileSync(join(folder, name), 'utf8'))).toEqual(
    names.map(() => 'the old text'),
  )
  expect(readdirSync(folder).sort()).toEqual(names.sort())
})
