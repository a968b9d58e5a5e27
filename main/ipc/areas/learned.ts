/*
 * Gives the page access to the user model, the playbook, the saved flows and the prompts. Many
 * calls go straight to their service; the others first turn untyped arguments into texts or take
 * them out of a record. Calls that change what a conversation may have been told also call tell,
 * and changes to the user model made here are announced with an event once they have succeeded.
 */
import { isRecord } from '../../../shared/base/isRecord.ts'
import type { FLOWS } from '../../../shared/bridge/flows.ts'
import type { KNOWLEDGE } from '../../../shared/bridge/knowledge.ts'
import type { UNLISTED } from '../../../shared/bridge/unlisted.ts'
import type { USER_MODEL } from '../../../shared/bridge/userModel.ts'
import { clearUserModel, editUserModel } from '../../agent/memory/forget.ts'
import { applyPlaybookUpdate, clearPlaybook } from '../../agent/memory/playbook/learn.ts'
import { renderPlaybookMarkdown } from '../../agent/memory/playbook/markdown.ts'
import { loadPlaybook, loadPlaybookHistory } from '../../agent/memory/playbook/store.ts'
import { tell } from '../../agent/memory/told.ts'
import { dnaStats } from '../../agent/memory/userModel/growth.ts'
import { recordFeedback } from '../../agent/memory/userModel/learn.ts'
import { feedbackKind } from '../../agent/memory/userModel/record.ts'
import { emitDNAEvent, loadDNA } from '../../agent/memory/userModel/store.ts'
import { dismissSuggestion } from '../../agent/memory/userModel/suggestions.ts'
import { flowsCorrectionSuggestions } from '../../services/flows/corrections.ts'
import { flowsDelete, flowsList, flowsMarkRun, flowsSave } from '../../services/flows/flows.ts'
import { flowsHit, flowsInfo, flowsSuggestions } from '../../services/flows/hits.ts'
import { flowsValidateByReplay } from '../../services/flows/replay.ts'
import { deletePrompt, listPrompts, savePrompt } from '../../services/prompts.ts'
import { withoutSecrets } from '../../services/safety/credentials.ts'
import type { Forwards } from '../forwards.ts'
import { textOf } from '../hub.ts'

/** What the program has learned from its user, and what the user has saved. */
export const learned: Forwards<
  typeof FLOWS & typeof USER_MODEL & typeof KNOWLEDGE & Pick<typeof UNLISTED, 'flowsCorrections'>
> = {
  dnaGet: (workspace) => loadDNA(textOf(workspace)),
  // The inner dnaStats is the imported function, not this member. It works on a loaded model, so
  // the model is read first.
  dnaStats: async (workspace) => dnaStats(await loadDNA(textOf(workspace))),
  dnaUpdate: editUserModel,
  dnaFeedback: giveFeedback,
  dnaClear: clearModel,
  dnaDismissSuggestion: (patternId) => {
    dismissSuggestion(textOf(patternId))
    return { ok: true }
  },
  playbookGet: (workspace) => loadPlaybook(textOf(workspace)),
  playbookHistory: (workspace) => loadPlaybookHistory(textOf(workspace)),
  playbookMarkdown: async (workspace) => renderPlaybookMarkdown(await loadPlaybook(textOf(workspace))),
  playbookClear: (workspace) => clearPlaybook(textOf(workspace)),
  // One record with workspace and update. Anything else counts as an empty record, and a missing
  // update as an empty one, so the call still gets its usual answer.
  playbookUpdate: async (input) => {
    const { workspace, update } = isRecord(input) ? input : {}
    tell()
    const { changed, data, revision } = await applyPlaybookUpdate(textOf(workspace), update ?? {})
    // Picks the version out of the data; the playbook itself is not sent back and has to be asked
    // for with playbookGet.
    return { changed, version: data.version, revision }
  },
  flowsList,
  flowsSave,
  flowsDelete,
  flowsMarkRun,
  // The function that removes secrets is handed in, so the flows service gets it from here. The
  // workspace goes on unconverted.
  flowsHit: (text, workspace) => flowsHit(textOf(text), withoutSecrets, workspace),
  flowsInfo,
  flowsSuggestions,
  flowsCorrections: flowsCorrectionSuggestions,
  // The id is trimmed, and a workspace that is not text counts as not given.
  flowsValidateByReplay: (id, workspace) =>
    flowsValidateByReplay(textOf(id).trim(), typeof workspace === 'string' ? workspace : undefined),
  promptsList: listPrompts,
  // A conversation may have been told the old text.
  promptsSave: (...prompt) => {
    // Called before the save, and so also when the save then fails.
    tell()
    return savePrompt(...prompt)
  },
  promptsDelete: (id) => {
    tell()
    return deletePrompt(id)
  },
}

/* The page sends the arguments of these two in one record. */

function giveFeedback(given: unknown): { ok: boolean } {
  const { kind: said, note, context } = isRecord(given) ? given : {}
  // The raw kind is settled once, so that the stored feedback and the event below name the same
  // one.
  const kind = feedbackKind(said)
  const ok = recordFeedback(kind, textOf(note), typeof context === 'string' ? context : undefined)
  // Feedback that was turned down changes nothing that was told, so neither conversations nor
  // listeners hear of it.
  if (ok) {
    tell()
    emitDNAEvent('updated', { reason: 'feedback', kind })
  }
  return { ok }
}

async function clearModel(given: unknown): Promise<{ cleared: boolean }> {
  // Without a record nothing is cleared: a call with no argument must not fall through to the
  // scope 'all'.
  if (!isRecord(given)) return { cleared: false }
  // Within a record only the exact word 'workspace' narrows the scope; a record without one asks
  // for 'all'.
  const scope = given.scope === 'workspace' ? 'workspace' : 'all'
  const { cleared } = await clearUserModel(scope, textOf(given.workspace))
  // Listeners hear of it only if something was reported as cleared, and the event carries the
  // scope that was settled above, not the one sent.
  if (cleared) emitDNAEvent('updated', { reason: 'clear', scope })
  return { cleared }
}
