/*
 * Lists, saves, deletes and counts runs of flows, which live in one global store and in one store
 * for each workspace. Input arrives unchecked and is brought into shape before a store is touched.
 * Changes are written as steps from one list to the next, which changeFlows applies in the store
 * of the right scope. An id is looked for in the workspace first and then among the global flows,
 * so saving keeps an id from being used in both.
 */
import { randomUUID } from 'node:crypto'
import { statSync } from 'node:fs'
import { isRecord } from '../../../shared/base/isRecord.ts'
import type { FlowRecord, FlowScope } from '../../../shared/learned/flows.ts'
import { FLOW_ID_RE, flowName, flowPrompt } from './record.ts'
import { flowsIn, GLOBAL } from './stores.ts'

const LIMITS: Record<FlowScope, { max: number; name: string }> = {
  global: { max: 50, name: 'Global' },
  workspace: { max: 20, name: 'Workspace' },
}

/** The flows for all projects, then those of the workspace. */
export function flowsList(workspace?: unknown): FlowRecord[] {
  const folder = workspaceOrNone(workspace)
  return [...GLOBAL.read().flows, ...(folder ? flowsIn(folder).read().flows : [])]
}

/** Adds a flow, or gives the one with this id another name and prompt. */
export function flowsSave(input: unknown, workspace?: unknown): FlowRecord[] {
  const wanted = readInput(input)
  const { scope } = wanted
  // A workspace flow cannot be saved without its folder. For a global one the folder just serves
  // to look for the same id there, so a missing folder is accepted.
  const folder = scope === 'workspace' ? requireWorkspace(workspace) : workspaceOrNone(workspace)
  const others = scope === 'workspace' ? GLOBAL.read().flows : folder ? flowsIn(folder).read().flows : []
  if (others.some((flow) => flow.id === wanted.id)) throw new Error('scope-mismatch')
  changeFlows(scope, folder, (flows) => withFlow(flows, wanted))
  return flowsList(folder)
}

type Wanted = Pick<FlowRecord, 'id' | 'name' | 'prompt' | 'scope'>

function readInput(input: unknown): Wanted {
  const raw = isRecord(input) ? input : {}
  const name = flowName(String(raw.name ?? ''))
  if (!name) throw new Error('A flow name is required.')
  const prompt = flowPrompt(String(raw.prompt ?? ''))
  if (!prompt.trim()) throw new Error('A flow prompt is required.')
  // Without an id the flow counts as new and gets a random one. A given id that no flow has yet is
  // kept for the new flow.
  const id = String(raw.id ?? '').trim() || randomUUID()
  if (!FLOW_ID_RE.test(id)) throw new Error('INVALID_FLOW_ID')
  return { id, name, prompt, scope: raw.scope === 'workspace' ? 'workspace' : 'global' }
}

function withFlow(flows: FlowRecord[], wanted: Wanted): FlowRecord[] {
  const { id, name, prompt, scope } = wanted
  // The flow's own entry is left out of the comparison, so it can keep its name or change just the
  // case of it.
  const isTaken = (flow: FlowRecord) => flow.id !== id && flow.name.toLowerCase() === name.toLowerCase()
  if (flows.some(isTaken)) throw new Error('duplicate')
  // Comes before the limit, so that flows can still be changed when the list is full. Spreading
  // the old flow first keeps its createdAt, runCount and lastRun.
  if (flows.some((flow) => flow.id === id))
    return flows.map((flow) => (flow.id === id ? { ...flow, name, prompt } : flow))
  const limit = LIMITS[scope]
  if (flows.length >= limit.max)
    throw new Error(`${limit.name} flow limit reached (${limit.max}). Delete one first.`)
  return [...flows, { ...wanted, createdAt: Date.now(), runCount: 0 }]
}

/** Of the workspace when it has such a flow, else of all projects. */
export function flowsDelete(id: unknown, workspace?: unknown): FlowRecord[] {
  const wanted = String(id ?? '').trim()
  if (!wanted) throw new Error('A flow id is required.')
  changeWhereFound(wanted, workspace, (flows) => flows.filter((flow) => flow.id !== wanted))
  return flowsList(workspace)
}

/** Counts a run. False when there is no such flow. */
export function flowsMarkRun(id: unknown, workspace?: unknown): boolean {
  const wanted = String(id ?? '').trim()
  return changeWhereFound(wanted, workspace, (flows) => {
    // Should two flows share an id, just the first of them counts the run.
    const ran = flows.findIndex((flow) => flow.id === wanted)
    return flows.map((flow, at) =>
      at === ran ? { ...flow, runCount: flow.runCount + 1, lastRun: Date.now() } : flow,
    )
  })
}

type Step = (flows: FlowRecord[]) => FlowRecord[]

function changeWhereFound(id: string, workspace: unknown, step: Step): boolean {
  const folder = workspaceOrNone(workspace)
  const holds = (flows: FlowRecord[]) => flows.some((flow) => flow.id === id)
  // The first list that holds the id is changed and the other left alone. An unknown id changes no
  // store.
  if (folder && holds(flowsIn(folder).read().flows)) changeFlows('workspace', folder, step)
  else if (holds(GLOBAL.read().flows)) changeFlows('global', folder, step)
  else return false
  return true
}

function changeFlows(scope: FlowScope, folder: string | null, step: Step): void {
  // The spread keeps whatever else the global record holds beside its flows; a workspace's record
  // is written with its flows alone.
  if (scope === 'global') GLOBAL.change((record) => ({ ...record, flows: step(record.flows) }))
  else if (folder) flowsIn(folder).change(({ flows }) => ({ flows: step(flows) }))
}

/** The folder that a flow belongs to or runs in. Fails when there is none. */
export function requireWorkspace(workspace: unknown): string {
  const folder = typeof workspace === 'string' ? workspace.trim() : ''
  if (!folder) throw new Error('A workspace path is required for workspace-scoped flows.')
  // With throwIfNoEntry off, a missing path gives undefined instead of an error, so it ends in the
  // same message as a path that is a file.
  if (!statSync(folder, { throwIfNoEntry: false })?.isDirectory())
    throw new Error(`Workspace folder not found: ${folder}`)
  return folder
}

export function workspaceOrNone(workspace: unknown): string | null {
  try {
    return requireWorkspace(workspace)
  } catch {
    return null
  }
}
