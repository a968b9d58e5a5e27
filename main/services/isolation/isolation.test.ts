import { expect, test } from 'vitest'
import { standIns } from '../../../test/support/programs.ts'
import { isolationHealth } from './run.ts'
import { sandboxConfig } from './sandbox.ts'
import { windowsToWslPath } from './wsl.ts'

// The folder is resolved before it is translated, so `D:/x/../y` loses its `x`. A share has no
// drive letter to become `/mnt/<letter>` and gives null.
test.each([
  ['C:\\work\\my project', '/mnt/c/work/my project'],
  ['D:/x/../y', '/mnt/d/y'],
  ['\\\\server\\share\\x', null],
])('%s is %s to a Linux on Windows', (folder, place) => {
  expect(windowsToWslPath(folder)).toBe(place)
})

test('a folder stands in the sandbox file as text, and only "none" has no network', () => {
  const config = sandboxConfig('C:\\R&D <new>', 'none')
  expect(config).toContain('<HostFolder>C:\\R&amp;D &lt;new&gt;</HostFolder>')
  expect(config).toContain('<Networking>Disable</Networking>')
  expect(sandboxConfig('C:\\x', 'bridge')).toContain('<Networking>Default</Networking>')
})

test('the page learns whether a profile can be used', async () => {
  standIns({ docker: 'echo 24.0.7' })
  expect(await isolationHealth({ profile: 'docker' })).toEqual({
    profile: 'docker',
    available: true,
    detail: 'docker engine 24.0.7 reachable',
  })
  // A record that is missing names no profile, which means host execution, and that is available.
  expect(await isolationHealth(undefined)).toMatchObject({ profile: 'none', available: true })
  standIns({}, { alone: true })
  expect(await isolationHealth({ profile: 'docker' })).toMatchObject({
    available: false,
    detail: expect.stringMatching(/^docker not runnable: /),
  })
})
