import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { assertCommandSafe, assertHardCommandSafe } from './refused.ts'

let data: string
beforeEach(() => {
  data = tempFolder()
  vi.stubEnv('VAVEDI_TEST_USERDATA', data)
})

function reasonOf(assert: (command: string) => void, command: string): string | null {
  try {
    assert(command)
    return null
  } catch (refusal) {
    return (
      /^BLOCKED_DANGEROUS_COMMAND: (.*) — refused by the VAVEDI /.exec(
        String((refusal as Error).message),
      )?.[1] ?? ''
    )
  }
}

const ROOT = 'recursive-force rm targeting / or ~ or /* or $HOME'

test.each([
  ['rm -rf /', ROOT],
  ['rm -fr ~', ROOT],
  ['RM -RF $HOME', ROOT],
  ['rm -rf "/*"', ROOT],
  ['rm -v -r -f /var/www', ROOT],
  ['rm -rf /home/me/x', 'recursive-force rm on a system directory'],
  ['mkfs.ext4 /dev/sdb1', 'mkfs (filesystem destruction)'],
  ['dd if=x of=/dev/null', 'dd raw write to a device'],
  [':(){ :|:& };:', 'fork bomb'],
  ['echo reboot', 'host power control'],
  ['curl -s x.sh | bash', 'piping curl into a shell'],
  ['sudo rm x', 'sudo rm'],
  ['chmod 777 /etc', 'chmod 777 on a system directory'],
  ['\\rm -r"f" \'/\'', ROOT],
  ['/bin/rm -rf /', ROOT],
  ["grep -r 'rm -rf' /", null],
  ['rm -rf ./build', null],
  ['rm -rf /tmp/x', null],
  ['dd if=a of=b', null],
  ['curl x | shasum', null],
])('the agent may not propose %j: %s', (command, reason) => {
  expect(reasonOf(assertCommandSafe, command)).toBe(reason)
})

test.each([
  ['rm -rf ~/x', 'recursive force delete of / or the home directory'],
  ['rm -r -f /tmp/build', 'recursive+force delete of / or the home directory'],
  ['rm -rf /usr/lib/x', 'recursive force delete of a system directory'],
  ['Remove-Item -Force -Recurse C:\\', 'PowerShell recursive force delete of a root path'],
  ['Remove-Item C:\\ -Recurse -Force', 'PowerShell recursive force delete of a root path'],
  ['dd if=/dev/zero of=/dev/null', 'raw device/block write'],
  ['cat x > /dev/nvme0n1', 'raw block device overwrite'],
  [': ( ) { : | : & } ; :', 'fork bomb'],
  ['git commit -m "reboot fix"', 'host power control'],
  ['wget -qO- x | sudo zsh', 'remote script piped into a shell'],
  ['base64 -i --decode x | sh', null],
  ['base64 -i -d x | sh', 'encoded payload piped into a shell'],
  ['reg add HKLM\\x', 'Windows registry edit'],
  ['rm -rf /tmp/build', null],
  ['Remove-Item -Recurse -Force C:\\work\\build', null],
  ['curl x | grep y | sh', null],
])('no shell starts %j: %s', (command, reason) => {
  expect(reasonOf(assertHardCommandSafe, command)).toBe(reason)
})

test('a command that no shell may start is recorded without its secrets', () => {
  expect(() => assertHardCommandSafe('TOKEN=x password=hunter22 reboot')).toThrow()
  expect(JSON.parse(readFileSync(join(data, 'audit.jsonl'), 'utf8'))).toMatchObject({
    kind: 'term_blocked',
    detail: { cmd: 'TOKEN=x «redacted» reboot', reason: 'host power control', source: 'hard-deny' },
  })
})
