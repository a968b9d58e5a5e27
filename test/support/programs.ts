import { chmodSync, existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { vi } from 'vitest'
import { shQuote } from '../../main/agent/toolkit/quoting.ts'
import { tempFolder } from './tempFolder.ts'

interface Call {
  args: string[]
  /** All of its standard input. */
  input: string
  cwd: string
  env: Record<string, string>
}

/**
 * Puts stand-ins for outside programs first on the search path, each with what it does as a shell script, and tells
 * what each was called with. Its input lies in the file "$input", should the script need it. With `alone`, no other
 * program is found.
 *
 *     const calls = standIns({ gh: 'echo https://github.com/a/b/pull/1', docker: 'exit 125' })
 *     expect(calls('gh')).toMatchObject([{ args: ['pr', 'create'], input: 'What it does' }])
 */
export function standIns(programs: Record<string, string>, { alone = false } = {}) {
  const [folder, log] = [tempFolder(), tempFolder()]
  const { PATH = '' } = process.env
  for (const [name, script] of Object.entries(programs)) {
    mkdirSync(join(log, name))
    writeFileSync(join(folder, name), scriptOf(join(log, name), PATH, script))
    chmodSync(join(folder, name), 0o755)
  }
  vi.stubEnv('PATH', alone ? folder : folder + delimiter + PATH)
  return (name: string): Call[] =>
    readdirSync(join(log, name))
      .filter((call) => existsSync(join(log, name, call, 'whole')))
      .sort((a, b) => Number(a) - Number(b))
      .map((call) => readCall(join(log, name, call)))
}

/** Every call has a folder of its own, because several may run at once. */
const scriptOf = (log: string, path: string, script: string) => `#!/bin/sh
env_path=$PATH; PATH=${shQuote(path)}
call=1; until mkdir ${shQuote(log)}/$call 2>/dev/null; do call=$((call + 1)); done
call=${shQuote(log)}/$call; input=$call/input
[ $# -eq 0 ] || printf '%s\\0' "$@" > "$call/args"
PATH=$env_path /usr/bin/env -0 > "$call/env"
pwd > "$call/cwd"; cat > "$input"; touch "$call/whole"
${script}
`

function readCall(folder: string): Call {
  const read = (name: string) =>
    existsSync(join(folder, name)) ? readFileSync(join(folder, name), 'utf8') : ''
  const list = (name: string) => read(name).split('\0').slice(0, -1)
  const env = list('env').map((line) => [line.slice(0, line.indexOf('=')), line.slice(line.indexOf('=') + 1)])
  return {
    args: list('args'),
    input: read('input'),
    cwd: read('cwd').trimEnd(),
    env: Object.fromEntries(env),
  }
}
