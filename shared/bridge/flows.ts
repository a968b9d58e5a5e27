import { type Reply, request } from './member.ts'

/** Flows, and the prompts that the user saved. */
export const FLOWS = {
  flowsList: request<(workspace?: string) => unknown>('plm:flows:list'),
  flowsSave: request<(flow: unknown, workspace?: string) => unknown>('plm:flows:save'),
  flowsDelete: request<(id: string, workspace?: string) => unknown>('plm:flows:delete'),
  flowsMarkRun: request<(id: string, workspace?: string) => boolean>('plm:flows:markRun'),
  flowsHit: request<(text: string) => unknown>('plm:flows:hit'),
  flowsInfo: request<(workspace?: string) => unknown>('plm:flows:info'),
  flowsSuggestions: request<() => unknown>('plm:flows:suggestions'),
  flowsValidateByReplay:
    request<(id: string) => { ok: boolean; exitCode: number; detail: string }>('plm:flows:replay'),
  promptsList: request<() => unknown>('plm:prompts:list'),
  promptsSave: request<(name: string, text: string) => unknown>('plm:prompts:save'),
  promptsDelete: request<(id: string) => Reply>('plm:prompts:delete'),
}
