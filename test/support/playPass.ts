import { onTestFinished } from 'vitest'
import { agentLoop } from '../../main/agent/engine/loop/agentLoop.ts'
import type { ToolExecutor } from '../../main/agent/toolkit/context.ts'
import { EXECUTORS } from '../../main/agent/tools/executors.ts'
import type { AgentEvent } from '../../shared/run/events.ts'
import type { ToolDef } from '../../shared/tools/types.ts'
import { type Script, startModelServer } from './modelServer/index.ts'
import { tempFolder } from './tempFolder.ts'
import { testRun } from './testRun.ts'
import { toolContext } from './toolContext.ts'

type Given = Parameters<typeof testRun>[0] & { maxTurns?: number; allow?: boolean }

/**
 * Plays the turns of a model to one pass of the turn loop, in a run and a folder of its own. `start` begins the pass,
 * and once more a later one that goes on from the messages it is given.
 */
export async function playPass(turns: Script[], { maxTurns = 20, allow = true, ...given }: Given = {}) {
  const server = await startModelServer(turns)
  onTestFinished(() => server.close())
  const workspace = given.workspace ?? tempFolder()
  const { run, events, abort } = testRun({ url: server.url, ...given, workspace })
  const { ctx, asked } = toolContext(workspace, {
    sessionId: run.params.sessionId,
    signal: run.signal,
    allow,
  })
  const task = [{ role: 'user' as const, text: 'Do it.' }]
  const start = (messages: Parameters<typeof agentLoop>[1]['messages'] = task) =>
    agentLoop(run, { system: 'You help.', messages, tools: TOOLS, ctx, maxTurns })
  return { run, events, asked, abort, start, requests: server.requests }
}

const TOOLS: ToolDef[] = ['read_file', 'run_command'].map((name) => ({
  name,
  description: name,
  parameters: { type: 'object' },
  kind: 'fs',
}))

/** Puts other executors behind the names of tools, for one test. */
export function stubTools(executors: Record<string, ToolExecutor>) {
  const before = { ...EXECUTORS }
  Object.assign(EXECUTORS, executors)
  onTestFinished(() => {
    for (const name of Object.keys(executors)) if (!(name in before)) Reflect.deleteProperty(EXECUTORS, name)
    Object.assign(EXECUTORS, before)
  })
}

export const notices = (events: readonly AgentEvent[], kind: string): string[] =>
  events.flatMap((event) => (event.type === 'sys_notice' && event.kind === kind ? [event.text.trim()] : []))
