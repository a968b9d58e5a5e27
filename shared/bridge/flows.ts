import type { FlowHit, FlowRecord, FlowReplay, FlowSuggestion, FlowsInfo } from '../learned/flows.ts'
import type { PromptSaved, SavedPrompt } from '../learned/prompts.ts'
import { type Reply, request } from './member.ts'

/** Flows, and the prompts that the user saved. */
export const FLOWS = {
  flowsList: request<(workspace?: string) => FlowRecord[]>('plm:flows:list'),
  flowsSave: request<(flow: Partial<FlowRecord>, workspace?: string) => FlowRecord[]>('plm:flows:save'),
  flowsDelete: request<(id: string, workspace?: string) => FlowRecord[]>('plm:flows:delete'),
  flowsMarkRun: request<(id: string, workspace?: string) => boolean>('plm:flows:markRun'),
  flowsHit: request<(text: string, workspace?: string) => FlowHit>('plm:flows:hit'),
  flowsInfo: request<(workspace?: string) => FlowsInfo>('plm:flows:info'),
  flowsSuggestions: request<(workspace?: string) => FlowSuggestion[]>('plm:flows:suggestions'),
  flowsValidateByReplay: request<(id: string, workspace?: string) => FlowReplay>('plm:flows:replay'),
  promptsList: request<() => SavedPrompt[]>('plm:prompts:list'),
  promptsSave: request<(name: string, text: string) => PromptSaved>('plm:prompts:save'),
  promptsDelete: request<(id: string) => Reply>('plm:prompts:delete'),
}
