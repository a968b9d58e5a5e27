/*
 * Checks the tools of this folder, mostly through the same call by name that a tool run makes, in
 * a workspace set up for each test. Programs are replaced by small shell scripts whose calls are
 * recorded, so a test can compare both the answer and the command line that was run. The parsers
 * of port listings and the text builders are called directly with fixed input. Mocked system
 * figures and a faked date make the expected texts exact.
 */
import { once } from 'node:events'
import { type AddressInfo, createServer } from 'node:net'
import os from 'node:os'
import { expect, onTestFinished, test, vi } from 'vitest'
import { standIns } from '../../../../test/support/programs.ts'
import { toolWorkspace } from '../../../../test/support/toolWorkspace.ts'
import { desktopFacts } from './envProbe.ts'
import { listText, readLsof, readNetstat, readSs } from './ports.ts'

test('the machine tells what it is', async () => {
  // The uptime is in seconds: 5400 of them come out as 1.5 h.
  vi.spyOn(os, 'uptime').mockReturnValue(90 * 60)
  // 16 × 1024³ bytes are shown as 16384 MB.
  vi.spyOn(os, 'totalmem').mockReturnValue(16 * 1024 ** 3)
  // With no processor listed there is no model to read, hence "0 × unknown" below.
  vi.spyOn(os, 'cpus').mockReturnValue([])
  const { call } = toolWorkspace()
  const { output } = await call('sys_info', {})
  expect(output).toMatch(/^platform: \S+ .*\nhostname: .*\ncpu: 0 × unknown\nmemory: 16384 MB total, \d+ MB /)
  expect(output).toMatch(/\nuptime: 1\.5 h\nuser: \S+\nnode: v\d.*\nversions: \{.*\}$/)
  const network = await call('network_info', {})
  expect(network.output).toMatch(/^hostname: .*\n(?:.*\n)*lo\w*: 127\.0\.0\.1 \(IPv4, internal\)/)
})

test('the report of the programs is remembered for half an hour, then renewed behind the answer', async () => {
  // Only Date is faked: real timers must keep running for the child processes and for waitFor.
  vi.useFakeTimers({ toFake: ['Date'] })
  const calls = standIns(
    { npm: 'echo 10.1.0', java: 'echo openjdk 21 >&2', docker: 'exit 1' },
    { alone: true },
  )
  const { call } = toolWorkspace()
  const { output } = await call('env_probe', {})
  // Java is found although its script writes to stderr, and docker counts as missing because its
  // script exits with 1.
  expect(output).toContain('  npm: 10.1.0  pnpm: —  ')
  expect(output).toContain('\npython: no  pip: no  poetry: no\ngit: no  docker: no\n')
  expect(output).toContain('  java: yes  dotnet: no\n')

  vi.advanceTimersByTime(60_000)
  expect((await call('env_probe', {})).output).toBe(`${output}\n[cached 60s ago — TTL 30min]`)
  // The second answer came from memory, so npm was still run only once.
  expect(calls('npm')).toHaveLength(1)
  // Now 31 minutes have passed, beyond the limit of 30, and the old text comes back without the
  // cached note.
  vi.advanceTimersByTime(30 * 60_000)
  expect((await call('env_probe', {})).output).toBe(output)
  // The renewal runs behind the answer, so its call of npm has to be waited for.
  await vi.waitFor(() => expect(calls('npm')).toHaveLength(2))
})

test.each([
  ['linux', {}, 'DISPLAY=(unset — headless) — desktop_control needs an X display (DISPLAY is unset)'],
  ['linux', { DISPLAY: ':0', WAYLAND_DISPLAY: 'w' }, 'DISPLAY=:0 wayland=w xdotool yes'],
  ['win32', {}, 'powershell yes (desktop_control ready)'],
])('the desktop of %s with %j', (system, env, facts) => {
  // Each program is reported as present, so only the system and the environment decide the text.
  expect(desktopFacts(system, env, () => 'yes')).toBe(facts)
})

test('a taken port names its process, and a free one is free', async () => {
  // Port 0 lets the system pick a free port, so the test can't collide with a running server.
  const server = createServer().listen(0)
  await once(server, 'listening')
  // Closes the server also when an expectation fails before the close further down.
  onTestFinished(() => void server.close())
  const { port } = server.address() as AddressInfo
  const { call } = toolWorkspace()
  // The port is given as text here and as a number below; both forms are accepted.
  const taken = await call('port_probe', { port: String(port) })
  expect(taken.output).toMatch(new RegExp(`^port ${port}: IN USE — pid\\(s\\) .*\\b${process.pid}\\b`))
  expect((await call('port_probe', {})).output).toMatch(/^Listening TCP ports: \d+\n {2}\d+/)
  // The port is free only after the close has finished, so the test waits for it before asking
  // again.
  await new Promise((closed) => server.close(closed))
  expect((await call('port_probe', { port })).output).toBe(`port ${port}: free (nothing listening).`)
  const wrong = await call('port_probe', { port: 70_000 })
  expect(wrong).toEqual({ ok: false, output: 'port must be an integer between 1 and 65535.' })
})

// Three programs describe the same state in their own layouts: port 80, held by the processes 7
// and 5 over IPv4 and IPv6. The header lines and the established connection on port 81 must leave
// no trace.
test.each([
  [
    readSs,
    [
      'State  Recv-Q Send-Q Local Address:Port Peer Address:Port Process',
      'LISTEN 0 511 0.0.0.0:80 0.0.0.0:* users:(("nginx",pid=7,fd=6),("nginx",pid=5,fd=6))',
      'LISTEN 0 511 [::]:80 [::]:*',
    ],
  ],
  [
    readNetstat,
    [
      '  TCP    0.0.0.0:80    0.0.0.0:0    LISTENING    7',
      '  TCP    [::]:80       [::]:0       LISTENING    5',
      '  TCP    1.2.3.4:81    5.6.7.8:443  ESTABLISHED  9',
    ],
  ],
  [
    readLsof,
    [
      'COMMAND PID USER FD TYPE DEVICE SIZE/OFF NODE NAME',
      'nginx 7 ada 6u IPv4 0x1 0t0 TCP *:80 (LISTEN)',
      'nginx 5 ada 7u IPv6 0x2 0t0 TCP [::1]:80 (LISTEN)',
    ],
  ],
])('%o finds the processes of a port', (read, lines) => {
  expect(read(lines)).toEqual(new Map([[80, new Set([7, 5])]]))
})

test('a long list of ports says where it was cut', () => {
  // Ports 1 to 250, with no known owner unless one is set.
  const found = new Map(Array.from({ length: 250 }, (_, at) => [at + 1, new Set<number>()]))
  // Seven owners in falling order: the line must show the six lowest in rising order, then the
  // ellipsis.
  found.set(1, new Set([9, 8, 7, 6, 5, 4, 3]))
  const lines = listText(found, 'proc').split('\n')
  expect(lines.slice(0, 3)).toEqual([
    'Listening TCP ports: 250',
    '  1      pid(s): 3, 4, 5, 6, 7, 8, …  (proc)',
    '  2      pid(s): ?  (proc)',
  ])
  // 202 lines are the heading, 200 ports and the note on the cut.
  expect([lines.length, lines.at(-1)]).toEqual([202, '… [capped at 200 ports]'])
})

test('packages are installed by the command that was asked for', async () => {
  const { call, asked, at } = toolWorkspace({ 'app/x': '' })
  const calls = standIns({ npm: 'echo added' })
  // Two more than one call installs: p40 and p41 must turn up as not installed.
  const many = Array.from({ length: 42 }, (_, each) => `p${each}`)
  const { ok, output } = await call('env_install', { manager: 'npm', packages: many, dev: true, cwd: 'app' })
  const command = `npm install --no-fund --no-audit --save-dev ${many.slice(0, 40).join(' ')}`
  expect(asked).toMatchObject([{ title: 'Install dependencies', payload: { command, cwd: at('app') } }])
  // The last call counts, because npm is first run for its version.
  expect(calls('npm').at(-1)).toMatchObject({ cwd: at('app'), args: command.split(' ').slice(1) })
  expect([ok, output]).toEqual([
    true,
    `Installed via npm in ${at('app')} (exit 0).\nadded\n\nNOT installed, at most 40 at a time: p40, p41\nRe-run env_probe if a new runtime/tool was added.`,
  ])
})

// Each case fails at a different check, and the empty list of questions proves that approval was
// never sought.
test.each([
  [{ manager: 'yarn' }, '"yarn" is not installed on this machine'],
  [{ manager: 'pip', cwd: '../x' }, 'cwd must stay inside the workspace: ../x'],
  [{ manager: 'pip', cwd: 'x' }, 'cwd does not exist or is not a directory: '],
  [
    { manager: 'pip', packages: ['ok', 'a==1', '-rf', '~root', 'a;b'] },
    'Refused package name(s): a==1, -rf, ~root, a;b ',
  ],
  [{ manager: 'pip' }, 'pip: no packages given and no requirements.txt '],
])('nobody is asked for %j', async (args, start) => {
  standIns({ pip3: 'echo 24' }, { alone: true })
  const { call, asked } = toolWorkspace()
  const { ok, output } = await call('env_install', args)
  expect([ok, output.slice(0, start.length), asked]).toEqual([false, start, []])
})

test('a failed installation says so', async () => {
  // The script must answer the version check, or the call would end before the installation that
  // is to fail.
  standIns({ pip3: '[ $1 = --version ] && echo 24 || { echo no network; exit 1; }' })
  const { call } = toolWorkspace({ 'requirements.txt': 'x' })
  expect(await call('env_install', { manager: 'pip' })).toMatchObject({
    ok: false,
    output: expect.stringMatching(/^env_install FAILED \(exit 1\) .*\nno network\n/),
  })
})
