/*
 * Builds a line from the time, the number of tool calls and the touched files, without asking a
 * model, and adds it to the workspace's memory unless an entry there begins alike.
 */
import { oneLine } from '../../../../../shared/base/text.ts'
import { learnedEntries, mergeLearnedSection } from '../../../../services/learnedSection.ts'
import { updateMemory } from '../../../../services/workspaceMemory.ts'
import type { Run } from '../../run/run.ts'
import { minuteOf } from '../minuteOf.ts'

const SHOWN_FILES = 3
/** Entries that begin alike tell the same. */
const BEGINNING_CHARS = 48

/** Leaves one line about a long session in the memory of its workspace. */
export async function nudgeSessionMemory({ workspace, counters, evidence }: Run): Promise<void> {
  const files = [...evidence.touchedFiles]
  // Five files give three names and "(+2 more)".
  const more = files.length > SHOWN_FILES ? ` (+${files.length - SHOWN_FILES} more)` : ''
  const touched = files.length > 0 ? `; touched: ${files.slice(0, SHOWN_FILES).join(', ')}${more}` : ''
  const entry = `session ${minuteOf(new Date())} — ${counters.toolCalls} tool calls${touched}`
  await updateMemory(workspace, (memory) => {
    // The minute and the number of calls lie within the compared beginning, so a repeat within the
    // same minute adds nothing.
    const isTold = learnedEntries(memory).some((each) => beginningOf(each) === beginningOf(entry))
    return isTold ? memory : mergeLearnedSection(memory, [entry])
  })
}

const beginningOf = (entry: string): string => oneLine(entry.toLowerCase(), BEGINNING_CHARS)
