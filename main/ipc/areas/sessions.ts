import type { SESSIONS } from '../../../shared/bridge/sessions.ts'
import type { UNLISTED } from '../../../shared/bridge/unlisted.ts'
import * as checkpoints from '../../services/checkpoints/index.ts'
import { forkSession, list, load, renameSession } from '../../services/sessions/store.ts'
import type { Forwards } from '../forwards.ts'
import { textOf } from '../hub.ts'

export const sessions: Forwards<typeof SESSIONS & typeof UNLISTED> = {
  listSessions: list,
  loadSession: (id) => load(textOf(id)),
  sessionFork: (id) => forkSession(textOf(id)),
  sessionRename: (id, title) => renameSession(textOf(id), textOf(title)),
  cpCreate: (root, label) => checkpoints.create(textOf(root), textOf(label)),
  cpList: (root) => checkpoints.list(textOf(root)),
  cpRestore: (root, id) => checkpoints.restore(textOf(root), textOf(id)),
}
