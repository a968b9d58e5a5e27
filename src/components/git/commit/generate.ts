import { withoutSecrets } from '../../../../shared/workspace/secretFiles.ts'
import type { Translate } from '../../../i18n/translator.ts'
import { errorTextOf } from '../../../lib/errors.ts'
import { ask, bridge, bridgeCall } from '../../../store/bridge.ts'
import { fitCommitStyle } from './commitStyle.ts'

/**
 * A commit message for what is staged, else for all changes. Fails with a text for the user.
 * @param subjects of the last commits, when it shall read like them
 */
export async function generateMessage(
  workspace: string,
  subjects: readonly string[] | null,
  t: Translate,
): Promise<string> {
  const failed = t('git.aiCommitFailed')
  const answer = await bridgeCall('gitCommitMessage', workspace)
  if (answer?.ok === false && answer.error) throw new Error(`${failed}: ${answer.error}`)
  const written = answer?.ok ? answer.message : ''
  const message = subjects ? fitCommitStyle(written, subjects) : written
  if (!message) throw new Error(failed)
  return message
}

const DIFF_LIMIT = 8000
const ANSWER_TOKENS = 350
const SYSTEM =
  'You write concise conventional-commit messages / PR descriptions from diffs. Output ONLY the message text, no commentary.'

const TASKS = {
  commit:
    'Write ONE conventional-commit message (type(scope): subject) plus one short body line for this diff. No backticks.',
  pr: 'Write a pull-request title + description for this diff. Sections: Title, Summary, Changes (bullets), Testing notes.',
}
export type Described = keyof typeof TASKS

/** A text about all changes; null when there are none. Fails with a text for the user. */
export async function describeChanges(
  kind: Described,
  workspace: string,
  t: Translate,
): Promise<string | null> {
  try {
    const patches = await ask('gitDiff', workspace)
    const diff = patches
      .map(({ patch }) => withoutSecrets(patch))
      .filter(Boolean)
      .join('\n')
      .slice(0, DIFF_LIMIT)
    if (!diff.trim()) return null
    const text = await aiCompleteText(`${TASKS[kind]}\n\n${diff}`, SYSTEM, ANSWER_TOKENS)
    if (text.trim()) return text.trim()
  } catch (error) {
    throw new Error(`${t('git.aiFailed')}: ${errorTextOf(error)}`)
  }
  throw new Error(t('git.aiFailed'))
}

async function aiCompleteText(prompt: string, system: string, maxTokens: number): Promise<string> {
  if (!bridge.aiComplete) throw new Error('aiComplete unavailable')
  try {
    return await bridge.aiComplete(prompt, { maxTokens, system })
  } catch (error) {
    throw new Error(errorTextOf(error) || 'aiComplete failed')
  }
}
