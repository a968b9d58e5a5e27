import type { BrowserNetworkInfo, BrowserState, BrowserTabInfo } from '../workspace/agentBrowser.ts'
import type { PreviewStatus, PreviewTarget } from '../workspace/preview.ts'
import { type Reply, request } from './member.ts'

/** The live preview, and the pages that the agent has open. */
export const PREVIEW = {
  previewScan: request<() => number[]>('plm:preview:scan'),
  previewStaticStart:
    request<(folder: string) => Reply<{ url: string; root: string }>>('plm:preview:staticStart'),
  previewStaticStop: request<() => { ok: true }>('plm:preview:staticStop'),
  previewDevStart:
    request<(workspace: string, runtime?: string) => Reply<{ script: string }>>('plm:preview:devStart'),
  previewDevStop: request<() => { ok: true }>('plm:preview:devStop'),
  previewStatus: request<() => PreviewStatus>('plm:preview:status'),
  previewTargets: request<(workspace: string) => PreviewTarget[]>('plm:preview:targets'),
  browserState: request<(sessionId?: string) => BrowserState>('plm:browser:state'),
  browserClose: request<(sessionId?: string) => { ok: true }>('plm:browser:close'),
  browserTabs: request<(sessionId?: string) => BrowserTabInfo[]>('plm:browser:tabs'),
  browserNetwork:
    request<(sessionId?: string, options?: unknown) => BrowserNetworkInfo>('plm:browser:network'),
  browserTabAction:
    request<(sessionId: string, action: string, tabId?: string, url?: string) => string>(
      'plm:browser:tabAction',
    ),
}
