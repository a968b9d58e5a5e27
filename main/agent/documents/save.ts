import { writeFile } from 'node:fs/promises'
import { basename } from 'node:path'
import { noteLibraryItem } from '../../services/library/library.ts'
import type { ToolContext, ToolOutcome } from '../toolkit/context.ts'
import { type MadeFile, writeMade } from '../toolkit/files/writeMade.ts'

export interface MadeDocument extends Omit<MadeFile, 'overwrite' | 'oldText'> {
  /** The whole document: it is made before anybody is asked, so that the card tells what it really is. */
  bytes: Uint8Array | string
  /** Puts it into the user's library, under its title or else its name. */
  library?: { title: string; origin: string }
}

/** Asks and writes, in place of a file that is there. Null when the document stands; else the tool's answer. */
export async function saveDocument(
  { bytes, library, ...file }: MadeDocument,
  ctx: ToolContext,
): Promise<ToolOutcome | null> {
  const failure = await writeMade(
    { ...file, overwrite: true, oldText: '(existing file)' },
    async (place) => {
      await writeFile(place, bytes)
      return null
    },
    ctx,
  )
  if (failure) return failure
  if (library)
    noteLibraryItem({
      kind: 'document',
      path: file.path,
      title: library.title || basename(file.path),
      size: Buffer.byteLength(bytes),
      sessionId: ctx.sessionId,
      origin: library.origin,
    })
  return null
}
