import type { KNOWLEDGE } from '../../../shared/bridge/knowledge.ts'
import { readWorkspaceMemory, writeWorkspaceMemory } from '../../services/workspaceMemory.ts'
import type { Forwards } from '../forwards.ts'
import { textOf } from '../hub.ts'

/** What is known of a workspace. */
export const knowledge: Forwards<typeof KNOWLEDGE> = {
  memoryRead: (workspace) => readWorkspaceMemory(textOf(workspace)),
  memoryWrite: (workspace, content) =>
    writeWorkspaceMemory(textOf(workspace), typeof content === 'string' ? content : ''),
}
