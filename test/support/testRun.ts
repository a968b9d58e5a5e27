import { randomUUID } from 'node:crypto'
import { tmpdir } from 'node:os'
import { TraceRecorder } from '../../main/agent/engine/records/trace.ts'
import { freshRecords, type Run } from '../../main/agent/engine/run/run.ts'
import { createRunSink } from '../../main/agent/engine/run/sink.ts'
import { agentTuning } from '../../main/agent/engine/tuning.ts'
import { createRunGates } from '../../main/agent/gates/runGates.ts'
import type { AgentEvent } from '../../shared/run/events.ts'
import type { AgentIO } from '../../shared/run/run.ts'
import { type AgentSettings, type AppSettings, DEFAULT_SETTINGS } from '../../shared/settings/settings.ts'

/** What a test says of its run. Whatever else the run holds can be given by name. */
interface Given extends Partial<Run> {
  /** The address of the scripted model server. */
  url?: string
  agent?: Partial<AgentSettings>
  providers?: AppSettings['providers']
  decide?: AgentIO['getDecision']
}

/**
 * A run for tests of whatever takes one as its first argument, with a session of its own. `events` holds what its
 * caller was sent, and `abort` stops it as the caller would.
 *
 *     const { run, events } = testRun({ url: server.url, workspace: tempFolder() })
 */
export function testRun({
  url = 'http://127.0.0.1:9',
  agent = {},
  providers = {},
  decide = async () => undefined,
  ...given
}: Given = {}) {
  const events: AgentEvent[] = []
  const stop = new AbortController()
  const io: AgentIO = {
    send: (event) => events.push(event),
    getDecision: decide,
    isAborted: () => stop.signal.aborted,
    onFetchSignal: (listen) => listen(stop.signal),
  }
  const sessionId = given.params?.sessionId ?? randomUUID()
  const workspace = given.workspace ?? tmpdir()
  const settings = { ...DEFAULT_SETTINGS, providers, agent: { ...DEFAULT_SETTINGS.agent, ...agent } }
  const sink = given.sink ?? createRunSink(io)
  const run: Run = {
    ...freshRecords(),
    params: { task: 'chat', sessionId, messages: [], model: { provider: 'custom', model: 'scripted-model' } },
    io,
    sink,
    user: sink,
    workspace,
    settings,
    tuning: agentTuning(settings),
    mode: 'default',
    taskMode: 'build',
    signal: stop.signal,
    creds: { baseUrl: url },
    gates: createRunGates(sessionId),
    trace: new TraceRecorder(sessionId, workspace, 'chat'),
    loopStartedAt: Date.now(),
    ...given,
  }
  return { run, events, abort: () => stop.abort() }
}
