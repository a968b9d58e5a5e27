/*
 * Runs the prompt of a saved flow as a shell command and hands the outcome back as a value, not as
 * an exception. The id and the folder are checked first, then the flow is looked up, the user is
 * asked, the guard looks at the command, and only after that does it run. A refusal at one of
 * these steps has exit code -1, while a command that ran reports its own.
 */
import { messageOf } from '../../../shared/base/messageOf.ts'
import { visibleText } from '../../../shared/base/visibleText.ts'
import type { FlowReplay } from '../../../shared/learned/flows.ts'
import { platform } from '../../platform/index.ts'
import { guardInteractive } from '../safety/guard.ts'
import { runCaptured } from '../shell/captured.ts'
import { flowsList, requireWorkspace } from './flows.ts'
import { FLOW_ID_RE } from './record.ts'

const COMMAND_CAP = 400
const REPLAY_MS = 60_000
const TAIL = 160

/** Runs the text of a flow once as a command, when the user agrees to exactly this text. Never rejects. */
export async function flowsValidateByReplay(id: string, workspace?: string): Promise<FlowReplay> {
  if (!id) return refused('NO_FLOW_ID')
  if (!FLOW_ID_RE.test(id)) return refused('INVALID_FLOW_ID')
  // A blank workspace leaves the current directory of the process, used both to find the flow and
  // to run the command.
  let folder = process.cwd()
  try {
    if (workspace?.trim()) folder = requireWorkspace(workspace)
  } catch (error) {
    return refused(`invalid replay workspace: ${messageOf(error)}`)
  }
  try {
    const flow = flowsList(folder).find((one) => one.id === id)
    // Cut before the question, so that the dialog, the guard and the shell get the same 400
    // characters at most. The await keeps a rejection of the replay inside this try.
    return flow ? await replay(flow.prompt.slice(0, COMMAND_CAP), folder) : refused(`flow ${id} not found`)
  } catch (error) {
    return refused(messageOf(error))
  }
}

async function replay(command: string, folder: string): Promise<FlowReplay> {
  if (!(await isAgreed(command, folder))) return refused('declined: nothing was run')
  const reasons = guardInteractive('flow-replay', command)
  if (reasons) return refused(`blocked by the terminal guard: ${reasons.join(', ')}`)
  const { output, exitCode } = await runCaptured(command, folder, REPLAY_MS)
  if (exitCode === 0) return { ok: true, exitCode, detail: 'replay succeeded (exit 0)' }
  const tail = output.slice(-TAIL).replace(/\s+/g, ' ')
  return { ok: false, exitCode, detail: `replay failed (exit ${exitCode}): ${tail}` }
}

async function isAgreed(command: string, folder: string): Promise<boolean> {
  // Without a window nobody can be asked, which counts as a no.
  if (!platform().window()) return false
  const answer = await platform().ask({
    title: 'Replay flow',
    message: 'Allow VAVEDI to run the text of this flow as a command?',
    detail: `${visibleText(command)}\n\nin: ${visibleText(folder)}`,
    buttons: ['Cancel', 'Run'],
    defaultId: 0,
    cancelId: 0,
  })
  // The answer is an index into the buttons: 1 is "Run", and 0 is both the default and the cancel
  // choice.
  return answer === 1
}

const refused = (detail: string): FlowReplay => ({ ok: false, exitCode: -1, detail })
