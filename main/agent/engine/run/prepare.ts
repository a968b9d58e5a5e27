/*
 * Leads a run from its request to what the loop starts with: system prompt, messages, tools and
 * number of turns. `setUp` takes the steps one after another and stops with null when a slash
 * command or a missing key ends the run. Later steps rely on what earlier ones left in `run`, such
 * as its credentials and its list of servers.
 */
import { needsKey } from '../../../../shared/models/providers.ts'
import { localize } from '../../../../shared/run/vocabulary.ts'
import { salientToolProfile } from '../../providers/models/strength.ts'
import { offeredToolDefs } from '../../tools/definitions.ts'
import { askForHooks } from '../approval/askForHooks.ts'
import { endEarly } from '../completion/endings.ts'
import { resolveCredentials } from '../credentials.ts'
import { startHooks } from '../hooks/lifecycle.ts'
import type { LoopOptions } from '../loop/types.ts'
import { checkpointBeforeTurn } from './checkpoints.ts'
import { compactConversation } from './compactTask.ts'
import { openConversation } from './conversation.ts'
import { findLearnedTexts } from './learnedTexts.ts'
import { findMcpServers } from './mcpServers.ts'
import type { Run } from './run.ts'
import { resolveSlash } from './slash.ts'
import { systemPrompt } from './systemPrompt.ts'

/** What every pass of a run starts from. Each pass gets a tool context of its own. */
export type Prepared = Omit<LoopOptions, 'ctx'>

/** Everything before the first turn, in its order. Null when the run has ended here. */
export async function setUp(run: Run): Promise<Prepared | null> {
  if (!resolveSlash(run)) return null
  run.creds = resolveCredentials(run.params, run.settings)
  if (lacksKey(run)) return endWithoutKey(run)
  // Begins the search before the checkpoint, so that both can go on together. The result is asked
  // for only when the prompt is built.
  const learnedTexts = findLearnedTexts(run)
  await checkpointBeforeTurn(run)
  const messages = await openConversation(run)
  // Folding a conversation needs neither hooks nor servers. The learned texts are not asked for
  // either, so this step leaves the kept ones alone.
  if (run.params.task === 'compact') return compactConversation(run, messages)
  // Both must be done before the prompt and the tool list are made, since these read
  // `run.mcpServers`. A server that joins later misses this list.
  await Promise.all([startHooks(run, (commands) => askForHooks(run, commands)), findMcpServers(run)])
  return {
    system: systemPrompt(run, await learnedTexts()),
    messages,
    tools: offeredToolDefs(run.mcpServers, toolProfile(run)),
    maxTurns: turnsPerPass(run),
  }
}

/**
 * An empty key counts as none, but matters only for a provider that needs one.
 */
const lacksKey = ({ creds, params }: Run): boolean => !creds.apiKey && needsKey(params.model.provider)

function endWithoutKey(run: Run): null {
  const { provider } = run.params.model
  const text = {
    en: `No API key for "${provider}". Open Settings → AI providers, paste your ${provider} key, then retry.`,
    ar: `لا يوجد مفتاح API للمزود "${provider}". افتح الإعدادات ← مزودو الذكاء الاصطناعي والصق مفتاحك ثم أعد المحاولة.`,
  }
  const message = localize(text, run.settings.language)
  run.sink.sendError(message, 'NO_API_KEY')
  endEarly(run, { outcome: 'error', note: message })
  return null
}

const toolProfile = ({ tuning, params }: Run): string =>
  salientToolProfile(tuning.toolProfile, params.model.model)

/**
 * Deep effort doubles the limit: 40 turns become 80.
 */
const turnsPerPass = ({ tuning }: Run): number => tuning.maxTurns * (tuning.effort === 'deep' ? 2 : 1)
