/*
 * Sends a recording over the bridge as base64 and gives back trimmed text or an error code. A
 * refused call and one that throws end in the same failed result.
 */
import { errorTextOf } from '../../../lib/errors.ts'
import { ask } from '../../../store/bridge.ts'
import { dataUrl } from '../attach/attachFiles.ts'

type Transcript = { ok: true; text: string } | { ok: false; error: string }

/** What was said, or the code of what went wrong. */
export async function transcribe(sound: Blob): Promise<Transcript> {
  // A data URL such as "data:audio/webm;base64,AAAA" splits at its comma, which leaves "AAAA". An
  // empty recording isn't read at all.
  const [, base64] = sound.size > 0 ? ((await dataUrl(sound))?.split(',') ?? []) : []
  if (!base64) return { ok: false, error: 'EMPTY_AUDIO' }
  try {
    const reply = await ask('transcribeAudio', base64, sound.type || 'audio/webm')
    if (!reply.ok) return { ok: false, error: reply.error }
    const text = reply.text.trim()
    return text ? { ok: true, text } : { ok: false, error: 'EMPTY_TRANSCRIPT' }
  } catch (error) {
    return { ok: false, error: errorTextOf(error) }
  }
}
