import type { PlaybookData, PlaybookRevision } from '../learned/playbook.ts'
import { type Reply, request } from './member.ts'

/** What is known of a workspace: its library, its memory file, its wiki and its playbook. */
export const KNOWLEDGE = {
  libraryList: request<() => unknown>('plm:library:list'),
  libraryForget:
    request<(id: string) => { ok: boolean; persisted: boolean; error?: string }>('plm:library:forget'),
  libraryClear: request<() => { ok: boolean; persisted: boolean; error?: string }>('plm:library:clear'),
  libraryOpen: request<(id: string) => boolean>('plm:library:open'),
  memoryRead: request<(workspace: string) => Reply<{ content: string }>>('plm:memory:read'),
  memoryWrite: request<(workspace: string, content: string) => Reply<{ path: string }>>('plm:memory:write'),
  wikiGenerate: request<(workspace: string, language?: string) => unknown>('plm:wiki:generate'),
  wikiGet: request<(workspace: string) => unknown>('plm:wiki:get'),
  playbookGet: request<(workspace: string) => PlaybookData>('plm:playbook:get'),
  playbookHistory: request<(workspace: string) => PlaybookRevision[]>('plm:playbook:history'),
  playbookMarkdown: request<(workspace: string) => string>('plm:playbook:markdown'),
  playbookClear: request<(workspace: string) => unknown>('plm:playbook:clear'),
  playbookUpdate: request<(input: unknown) => unknown>('plm:playbook:update'),
}
