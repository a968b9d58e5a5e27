import type { LibraryChange, LibraryItem } from '../learned/library.ts'
import type { PlaybookData, PlaybookRevision } from '../learned/playbook.ts'
import type { WikiGenerateResult, WikiState } from '../learned/wiki.ts'
import { type Reply, request } from './member.ts'

/** What is known of a workspace: its library, its memory file, its wiki and its playbook. */
export const KNOWLEDGE = {
  libraryList: request<() => LibraryItem[]>('plm:library:list'),
  libraryForget: request<(id: string) => LibraryChange>('plm:library:forget'),
  libraryClear: request<() => LibraryChange>('plm:library:clear'),
  libraryOpen: request<(id: string) => boolean>('plm:library:open'),
  memoryRead: request<(workspace: string) => Reply<{ content: string }>>('plm:memory:read'),
  memoryWrite: request<(workspace: string, content: string) => Reply<{ path: string }>>('plm:memory:write'),
  wikiGenerate: request<(workspace: string, language?: string) => WikiGenerateResult>('plm:wiki:generate'),
  wikiGet: request<(workspace: string) => WikiState>('plm:wiki:get'),
  playbookGet: request<(workspace: string) => PlaybookData>('plm:playbook:get'),
  playbookHistory: request<(workspace: string) => PlaybookRevision[]>('plm:playbook:history'),
  playbookMarkdown: request<(workspace: string) => string>('plm:playbook:markdown'),
  playbookClear: request<(workspace: string) => unknown>('plm:playbook:clear'),
  playbookUpdate: request<(input: unknown) => unknown>('plm:playbook:update'),
}
