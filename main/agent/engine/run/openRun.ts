/*
 * Gathers what a run needs into one `Run` record, without waiting for anything. Permission mode,
 * tuning and task mode are settled here from the request, the settings and the session, and the
 * later steps read them from the record. Stopping goes through one signal that belongs to the run,
 * whatever signals the caller hands over.
 */
import type { AgentIO, AgentRunParams } from '../../../../shared/run/run.ts'
import { readField } from '../../../../shared/settings/field.ts'
import { fields } from '../../../../shared/settings/fields.ts'
import type { AppSettings } from '../../../../shared/settings/settings.ts'
import { loadSessionRules } from '../../../services/approvals/sessions.ts'
import { resolvePermissionMode } from '../../gates/permission.ts'
import { createRunGates } from '../../gates/runGates.ts'
import { TraceRecorder } from '../records/trace.ts'
import { getSessionTaskMode, takePermissionOverride } from '../session/modes.ts'
import { agentTuning, applyLongRunEnv } from '../tuning.ts'
import { freshRecords, type Run } from './run.ts'
import type { RunSink } from './sink.ts'

/** Makes the record of a run. It waits for nothing, so the page sees at once that something happens. */
export function openRun(
  params: AgentRunParams,
  io: AgentIO,
  sink: RunSink,
  settings: Readonly<AppSettings>,
): Run {
  const { sessionId, task } = params
  // An empty path counts as none, so it too falls back to the folder of the process.
  const workspace = params.workspace || process.cwd()
  const mode = resolvePermissionMode({
    paramsMode: params.mode,
    isCeiling: params.modeIsCeiling,
    settingsMode: readField(fields.permissionMode, settings) ?? undefined,
    sessionOverride: takePermissionOverride(sessionId),
  })
  applyLongRunEnv(settings)
  loadSessionRules(sessionId, workspace)
  const tuning = agentTuning(settings)
  // The fresh records come first, so a field named below wins over one of the same name in them.
  return {
    ...freshRecords(),
    params,
    io,
    sink,
    user: sink,
    workspace,
    settings,
    tuning,
    mode,
    taskMode: params.taskMode ?? getSessionTaskMode(sessionId),
    signal: followCaller(io),
    creds: {},
    gates: createRunGates(sessionId, tuning.verificationBudget),
    trace: new TraceRecorder(sessionId, workspace, task),
  }
}

/** The caller may hand over its signal more than once, and later than now. */
function followCaller(io: AgentIO): AbortSignal {
  // A controller of its own gives the run one signal for its whole life. Several callers' signals
  // may abort it, and a second abort changes nothing.
  const controller = new AbortController()
  const abort = () => controller.abort()
  io.onFetchSignal((signal) => {
    // A signal that is already aborted fires no further event, so a listener alone would miss it.
    if (signal.aborted) abort()
    else signal.addEventListener('abort', abort, { once: true })
  })
  return controller.signal
}
