import { createHash } from 'node:crypto'
import { join } from 'node:path'
import { isRecord } from '../../../../shared/base/isRecord.ts'
import { platform } from '../../../platform/index.ts'
import type { FolderFile } from '../../../services/files/folderFile.ts'
import { jsonStore } from '../../../services/files/jsonStore.ts'
import { logLine } from '../../../services/log/log.ts'

/** Shows the user the commands of a folder. Null when nobody has answered. */
export type AskForHooks = (commands: readonly string[]) => Promise<boolean | null>

/** What the files held that the user has agreed to, by their real paths. No archive can bring such a list along. */
const agreed = jsonStore<Readonly<Record<string, unknown>>>(
  () => join(platform().paths.userData(), 'trusted-hooks.json'),
  (raw) => (isRecord(raw) ? raw : null),
  () => ({}),
)

/** For the life of the program: a no is not asked for again at each message. */
const refused = new Set<string>()

/** Whether the user has seen these very commands and wants them. A pull that changes the file asks anew. */
export async function areAgreed(
  { path, bytes }: FolderFile,
  commands: readonly string[],
  ask: AskForHooks,
): Promise<boolean> {
  const mark = createHash('sha256').update(bytes).digest('hex')
  if (agreed.read()[path] === mark) return true
  if (refused.has(path + mark)) return false
  const answer = await ask(commands)
  if (answer === false) refused.add(path + mark)
  if (answer) keep(path, mark)
  return answer === true
}

function keep(path: string, mark: string): void {
  try {
    agreed.change((marks) => ({ ...marks, [path]: mark }))
  } catch (error) {
    logLine('warn', 'hooks', `The next run is going to ask for ${path} again: ${error}`)
  }
}
