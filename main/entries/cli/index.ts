import { withTimeout } from '../../../shared/base/async.ts'
import { recordsWritten } from '../../agent/engine/records/files.ts'
import { platform } from '../../platform/index.ts'
import { initLog, setLogLevel } from '../../services/log/log.ts'
import { red } from './colours.ts'
import { printJournal, printJournals } from './journals.ts'
import { runTask } from './run.ts'

/** First words with a meaning of their own. Any other begins a task. */
const COMMANDS = new Map<string | undefined, (args: readonly string[]) => number | Promise<number>>([
  ['journals', printJournals],
  ['journal', printJournal],
])

initLog(platform().paths.userData())
// The log shares the standard output with the answer.
setLogLevel('error')

const args = process.argv.slice(2)
const status = await (async () => (COMMANDS.get(args[0]) ?? runTask)(args))().catch((error: unknown) => {
  const trace = error instanceof Error ? error.stack || error.message : String(error)
  process.stderr.write(`${red(`fatal: ${trace}`)}\n`)
  return 1
})
// What the run has left behind ends with the program, but its journal must be whole.
const printed = new Promise((resolve) => process.stdout.write('', resolve))
await withTimeout(Promise.all([recordsWritten(), printed]), 1000, 'LATE').catch(() => {})
process.exit(status)
