import { sleepAbortable } from '../../../../../shared/base/async.ts'
import { parseRecord } from '../../../../../shared/base/parseRecord.ts'
import { collectText } from '../../../providers/collectText.ts'
import type { Run } from '../../run/run.ts'

interface Lesson {
  system: string
  tail: string
  question: string
}

/**
 * Asks the run's model what there is to learn from the end of a conversation.
 *
 * @param pauses in milliseconds: how long to wait before each further try
 */
export async function askLearner(run: Run, lesson: Lesson, pauses: readonly number[] = []): Promise<string> {
  const { params, creds, signal } = run
  const { system, tail, question } = lesson
  const text = `Transcript tail:\n\n${tail}\n\n${question}`
  try {
    return await collectText({
      model: params.model,
      ...creds,
      system,
      messages: [{ role: 'user', text }],
      signal,
      promptCaching: false,
      maxRetries: 0,
    })
  } catch (failure) {
    const [pause, ...later] = pauses
    if (pause === undefined) throw failure
    await sleepAbortable(pause, signal)
    return askLearner(run, lesson, later)
  }
}

/** The record in a model's answer, whatever it has put around it. */
export const recordIn = (answer: string): Record<string, unknown> | null =>
  parseRecord(answer.slice(answer.indexOf('{'), answer.lastIndexOf('}') + 1))
