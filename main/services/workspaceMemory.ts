import { realpath } from 'node:fs/promises'
import { join } from 'node:path'
import { readIfThere } from './files/readText.ts'
import { realLocation } from './files/realLocation.ts'
import { replaceFile } from './files/replaceFile.ts'
import { isInside } from './files/roots.ts'

const NAME = 'MEMORY.md'

/** Several remember things at the same time: each begins with what the one before has written. */
let lastChange: Promise<unknown> = Promise.resolve()

/**
 * Changes what a workspace remembers. Whoever returns the text that they were given changes nothing; without a file
 * that is empty. Fails when the file is no text, or cannot be read or written: then it stays as it is.
 */
export function updateMemory(workspace: string, change: (text: string) => string): Promise<void> {
  const done = lastChange.then(() => changeFile(workspace, change))
  lastChange = done.catch(() => {})
  return done
}

async function changeFile(workspace: string, change: (text: string) => string): Promise<void> {
  const place = await realLocation(join(workspace, NAME))
  // The folder may be somebody else's work, and a link in it lead anywhere.
  if (!place || !isInside(await realpath(workspace), place.path))
    throw new Error(`${NAME} leads out of the workspace`)
  const found = await readIfThere(place.path)
  if (found && !found.isEditable) throw new Error(`${NAME} is not a text in UTF-8`)
  const text = found?.text ?? ''
  const changed = change(text)
  if (changed !== text) await replaceFile(place.path, changed)
}
