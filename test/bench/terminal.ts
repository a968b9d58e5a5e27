/*
 * Times the same long output through a terminal of the program and through a plain bash pipe, and
 * samples how long the event loop stands still during the terminal runs. The terminal reports
 * through the platform's send, which is replaced here to notice the end of a run, so the platform
 * is set before the terminal is created. Both ways alternate within a round, and medians are
 * compared.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { createHeadlessPlatform } from '../../main/platform/headless.ts'
import { setPlatform } from '../../main/platform/index.ts'
import { create, exec } from '../../main/services/terminals/terminals.ts'
import { PUSHES } from '../../shared/bridge/pushes.ts'
import { median, ms, time } from '../support/timing.ts'

const COMMAND = 'seq 1 2000000'
const ROUNDS = 9

/** A command that prints 15 MB, in a terminal and through a bare pipe. */
export default async function terminal() {
  const userData = mkdtempSync(join(tmpdir(), 'bench-terminal-'))
  process.env.VAVEDI_TEST_USERDATA = userData
  let onEnd = () => {}
  const send = (channel: string, payload: unknown) => {
    // Only a push that is exactly one line break counts as the end; a line break within a longer
    // push does not.
    if (channel === PUSHES.onTerminal && (payload as { data: string }).data === '\r\n') onEnd()
  }
  setPlatform({ ...createHeadlessPlatform(), send })
  try {
    const id = await create(userData)
    const times = { terminal: [] as number[], pipe: [] as number[], stops: [] as number[] }
    for (let round = 0; round < ROUNDS; round++) {
      times.pipe.push(await time(bare))
      // A new histogram for each round, so its maximum belongs to that round alone.
      const delay = monitorEventLoopDelay({ resolution: 1 })
      delay.enable()
      times.terminal.push(
        await time(async () => {
          // The listener is in place before the command starts: the last push may arrive before
          // exec resolves, and the wait would then never end.
          const ended = new Promise<void>((resolve) => {
            onEnd = resolve
          })
          await exec(id, COMMAND)
          await ended
        }),
      )
      delay.disable()
      // The histogram counts in nanoseconds: 50,000,000 becomes 50 ms.
      times.stops.push(delay.max / 1e6)
    }
    const [ours, pipe, stop] = [times.terminal, times.pipe, times.stops].map(median)
    return [
      {
        what: `terminal: ${COMMAND}`,
        figure: ms(ours),
        against: `a bare pipe: ${ms(pipe)} (at most 1.5 times that)`,
      },
      {
        what: 'longest stop of the main process meanwhile',
        figure: ms(stop),
        against: 'at most 50 ms',
      },
    ]
  } finally {
    delete process.env.VAVEDI_TEST_USERDATA
    rmSync(userData, { recursive: true })
  }
}

async function bare(): Promise<void> {
  const child = spawn('/bin/bash', ['-c', COMMAND], { stdio: ['ignore', 'pipe', 'pipe'] })
  // The text is dropped, but it has to be read: a full pipe would block the command.
  child.stdout.setEncoding('utf8').on('data', () => {})
  // Unlike exit, close waits until the output streams have ended too.
  await once(child, 'close')
}
