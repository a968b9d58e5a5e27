import { learnPlaybook } from '../../../memory/playbook/learn.ts'
import type { ProviderMessage } from '../../../providers/types.ts'
import type { Run } from '../../run/run.ts'
import { askLearner, recordIn } from './call.ts'
import { holdsOutsideWords } from './rows.ts'
import { transcriptTail } from './tail.ts'

const SYSTEM = `You maintain the VAVEDI Living Playbook — a workspace field guide of what ACTUALLY worked and failed in real runs. From the transcript tail, extract ONLY durable, reusable lessons (never one-off task details):
- worked: approaches/commands/tool choices that succeeded here.
- failed: approaches that failed, with the gotcha to avoid.
- preferences: durable user preferences observed (style, naming, language, workflow).
- recipes: verified step-by-step recipes that can be reused verbatim.
NEVER invent negative preferences. Return ONLY JSON (no code fences): {"worked":[],"failed":[],"preferences":[],"recipes":[],"learned":"one short sentence (max 200 chars) describing the single most useful thing learned"} — empty arrays and empty learned string when nothing new.`
const QUESTION = 'Playbook update (JSON only):'

/** What has worked in this folder and what has not. The page hears of it from the playbook itself. */
export async function learnLessons(run: Run, conversation: readonly ProviderMessage[]): Promise<void> {
  const rows = holdsOutsideWords(run, conversation) ? 'said' : 'all'
  const tail = transcriptTail(run, conversation, { messages: 12, chars: 6_000, resultChars: 220, rows })
  if (!tail) return
  const lessons = recordIn(await askLearner(run, { system: SYSTEM, tail, question: QUESTION }))
  if (!lessons) return
  // Whatever the model has sent: the playbook leaves out what is in no usable shape.
  await learnPlaybook(run.workspace, { ...lessons, sessionId: run.params.sessionId })
}
