/*
 * Answers for a workspace's memory, the library and the wiki. Library calls share a wrapper that
 * rewrites their failures, while the two wiki calls first check the workspace against the recent
 * paths in the settings. Writing a wiki then settles the language, picks the model and reports its
 * stages as agent events. A refused workspace is answered with an error in the result, not with a
 * throw.
 */
import { messageOf } from '../../../shared/base/messageOf.ts'
import { textIn } from '../../../shared/base/text.ts'
import type { KNOWLEDGE } from '../../../shared/bridge/knowledge.ts'
import type { UNLISTED } from '../../../shared/bridge/unlisted.ts'
import type { WikiGenerateResult, WikiState } from '../../../shared/learned/wiki.ts'
import { needsKey } from '../../../shared/models/providers.ts'
import { emitAgentEvent } from '../../agent/mcp/agentEvents.ts'
import { tell } from '../../agent/memory/told.ts'
import { collectText } from '../../agent/providers/collectText.ts'
import { resolveCreds } from '../../agent/providers/complete.ts'
import {
  clearLibrary,
  forgetLibraryItem,
  listLibraryItems,
  openLibraryItem,
} from '../../services/library/library.ts'
import { libraryScanHealth } from '../../services/library/scan.ts'
import { getSettings } from '../../services/settings/store.ts'
import { generateWiki, getWiki, isAllowedWikiWorkspace, type WikiWriter } from '../../services/wiki/wiki.ts'
import { readWorkspaceMemory, writeWorkspaceMemory } from '../../services/workspaceMemory.ts'
import type { Forwards } from '../forwards.ts'
import { textOf } from '../hub.ts'

/**
 * Four minutes for each call to the model, not for the whole wiki.
 */
const WIKI_CALL_MS = 240_000

/** What is known of a workspace, and what was made there. */
export const knowledge: Forwards<typeof KNOWLEDGE & Pick<typeof UNLISTED, 'libraryHealth'>> = {
  memoryRead: (workspace) => readWorkspaceMemory(textOf(workspace)),
  memoryWrite: (workspace, content) => {
    tell()
    return writeWorkspaceMemory(textOf(workspace), textIn(content))
  },
  // The work has already begun when named gets it, so named sees a rejected promise, but not an
  // error thrown before there is one.
  libraryList: () => named('list', listLibraryItems()),
  libraryForget: (id) => named('forget', forgetLibraryItem(textOf(id))),
  libraryClear: () => named('clear', clearLibrary()),
  libraryOpen: (id) => named('open', openLibraryItem(textOf(id))),
  libraryHealth: libraryScanHealth,
  wikiGenerate: (workspace, language) => writeWiki(textOf(workspace), language),
  wikiGet: (workspace) => readWiki(textOf(workspace)),
}

/** The page knows a failure of the library by these words. */
async function named<T>(step: string, work: Promise<T>): Promise<T> {
  try {
    return await work
  } catch (error) {
    // A failing forget with the message "locked" reaches the page as "plm:library:forget failed:
    // locked". Changing the prefix or a step's name changes what the page has to recognise.
    throw new Error(`plm:library:${step} failed: ${messageOf(error)}`)
  }
}

async function readWiki(workspace: string): Promise<WikiState> {
  if (await isAllowedWikiWorkspace(workspace, getSettings().recentPaths)) return getWiki(workspace)
  const error = 'This folder is not open in Varova. Open it first.'
  // Shaped like any other state, so the page can show the error without a separate path for
  // refusals.
  return { wiki: null, stale: false, generating: false, error }
}

async function writeWiki(workspace: string, language: unknown): Promise<WikiGenerateResult> {
  const settings = getSettings()
  if (!(await isAllowedWikiWorkspace(workspace, settings.recentPaths)))
    return { ok: false, error: 'Workspace is not open in Varova.' }
  // The request wins if it is one of the two languages, then the settings do. With 'fr' asked for
  // and 'ar' in the settings the wiki is in Arabic; if the settings hold anything else, it is in
  // English.
  const wanted = language === 'ar' || language === 'en' ? language : settings.language
  return generateWiki(workspace, {
    language: wanted === 'ar' ? 'ar' : 'en',
    ask: modelInUse(),
    onStage: (stage, detail) => emitAgentEvent({ type: 'wiki_stage', stage, detail }),
  })
}

function modelInUse(): WikiWriter['ask'] {
  const { model, ...creds } = resolveCreds()
  // Null stands for "no model can be asked". A provider that needs no key goes on without one.
  if (needsKey(model.provider) && !creds.apiKey) return null
  // Model and credentials were resolved once, outside this function: a change of settings halfway
  // doesn't split one wiki between two models. The timeout signal is made inside, so its time
  // starts anew with each prompt.
  return (system, prompt) =>
    collectText({
      model: { ...model, temperature: 0.2, reasoning: 'off' },
      ...creds,
      system,
      messages: [{ role: 'user', text: prompt }],
      signal: AbortSignal.timeout(WIKI_CALL_MS),
    })
}
