/*
 * Runs the command line from start to exit. The first argument picks a command or else begins a
 * task, and the number that comes back is kept as the exit status while the program winds down.
 * Subagents, learners and end hooks are waited for first, then background processes and code are
 * stopped, and the records are awaited last.
 */
import { withTimeout } from '../../../shared/base/async.ts'
import { messageOf } from '../../../shared/base/messageOf.ts'
import { stopCode } from '../../agent/code/stop.ts'
import { learnersDone } from '../../agent/engine/completion/learners/index.ts'
import { endHooksDone } from '../../agent/engine/hooks/lifecycle.ts'
import { recordsWritten } from '../../agent/engine/records/files.ts'
import { stopSubagents } from '../../agent/engine/subagents/atWork.ts'
import { ledgerWritten } from '../../agent/engine/subagents/ledger.ts'
import { restoreMutants } from '../../agent/gates/mutation/restore.ts'
import { platform } from '../../platform/index.ts'
import { clearOldParts } from '../../services/files/part.ts'
import { initLog, setLogLevel } from '../../services/log/log.ts'
import { stopAll } from '../../services/processes/background.ts'
import { OptionError } from './args.ts'
import { red } from './colours.ts'
import { printJournal, printJournals } from './journals.ts'
import { verifyProof } from './proof.ts'
import { runTask } from './run.ts'

/** First words with a meaning of their own. Any other begins a task. */
const COMMANDS = new Map<string | undefined, (args: readonly string[]) => number | Promise<number>>([
  ['journals', printJournals],
  ['journal', printJournal],
  ['verify', verifyProof],
])

initLog(platform().paths.userData())
// The log shares the standard output with the answer.
setLogLevel('error')
await clearOldParts()
restoreMutants()

const args = process.argv.slice(2)
/**
 * The async wrapper turns a synchronous throw of a command into a rejection, so one catch serves
 * both kinds. An unknown first word stays in the arguments, as it is part of the task.
 */
const status = await (async () => (COMMANDS.get(args[0]) ?? runTask)(args))().catch((error: unknown) => {
  const isOurs = error instanceof Error && !(error instanceof OptionError)
  const said = isOurs ? error.stack || error.message : messageOf(error)
  process.stderr.write(`${red(`fatal: ${said}`)}\n`)
  return 1
})
await Promise.all([
  withTimeout(stopSubagents(), 3000, 'LATE').catch(() => {}),
  learnersDone(),
  endHooksDone(),
])
await Promise.all([stopAll(), stopCode()])
// What the run has left behind ends with the program, but its journal must be whole.
const printed = new Promise((resolve) => process.stdout.write('', resolve))
// A write that hangs costs a second at most; the status chosen above stands either way.
await withTimeout(Promise.all([recordsWritten(), ledgerWritten(), printed]), 1000, 'LATE').catch(() => {})
process.exit(status)
