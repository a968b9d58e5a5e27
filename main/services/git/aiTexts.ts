import { messageOf } from '../../../shared/base/messageOf.ts'
import type { Reply } from '../../../shared/bridge/member.ts'
import type { CompletionParams, CompletionReply } from '../../../shared/bridge/models.ts'
import { withoutSecrets } from '../../../shared/workspace/secretFiles.ts'
import { redactCredentials } from '../safety/redact.ts'
import { PLAIN_DIFF } from './changes.ts'
import { safeRef } from './refs.ts'
import { git } from './run.ts'

/** Has a model answer one prompt; whoever binds these functions brings it. */
export type Completer = (request: CompletionParams) => Promise<CompletionReply>

const DIFF_CAP = 12_000
const MAX_MESSAGE_LINES = 3
const MAX_LINE = 100

const CHECK_PROVIDER = 'Check the provider/key in Settings → AI providers and retry.'

/** Proposes a message for what is staged, or for all changes while nothing is. Never rejects. */
export async function generateCommitMessage(
  root: string,
  complete: Completer,
): Promise<Reply<{ message: string }>> {
  try {
    const context = (await diffOf(root, '--cached')) || (await withNewFiles(root, await diffOf(root)))
    if (!context)
      return failed('Nothing to commit: stage or edit a file first, then generate the message again.')
    const reply = await complete({
      prompt:
        'Write ONE conventional-commit message (type(scope): subject) + body line for this diff. No backticks.',
      context: withoutSecrets(context),
      system:
        'You write git commit messages. Output ONLY the commit message: one conventional-commit subject line plus at most one body line. No markdown, no code fences, no explanations.',
      maxTokens: 200,
      temperature: 0.2,
    })
    const text = textIn(reply)
    if (!text) return failed(`AI provider did not return a commit message${whyNot(reply)}. ${CHECK_PROVIDER}`)
    const message = firstLines(stripFences(text))
    return message
      ? { ok: true, message }
      : failed('AI returned an empty commit message. Retry or write the message manually.')
  } catch (error) {
    return failed(`Could not generate a commit message: ${redactCredentials(messageOf(error))}`)
  }
}

/** Has a model review all that differs from a base, new files included. Never rejects. */
export async function reviewWorkingTree(
  root: string,
  base: string,
  complete: Completer,
): Promise<Reply<{ review: string }>> {
  try {
    const ref = safeRef(base.trim() || 'HEAD')
    if (!ref)
      return failed(
        'INVALID_REF: the review base must be a branch, tag or commit (letters, digits, dots, dashes, slashes).',
      )
    const changed = await git(root, ['diff', ...PLAIN_DIFF, ref, '--'], { maxOutput: DIFF_CAP })
    if (changed.code !== 0) {
      // Outside a repository, git explains all of its options.
      if (/^\w+: not a git repository/i.test(changed.stderr))
        return failed('This folder is no git repository, so there are no changes to review.')
      const reason = (changed.stderr.trim() || changed.stdout.trim() || 'git diff failed').slice(0, 400)
      return failed(`Could not read the diff for review: ${reason}. Check the base ref and retry.`)
    }
    const context = await withNewFiles(root, changed.stdout)
    if (!context.trim()) return { ok: true, review: 'No changes to review.' }
    const reply = await complete({
      prompt:
        'Senior code review. List issues as: [severity] file:line — issue — suggested fix. Max 12 findings. Then 1-line verdict.',
      context: withoutSecrets(context),
      system:
        'You are a senior engineer performing a rigorous but pragmatic code review. Be specific and concrete; skip nitpicks that do not matter.',
      maxTokens: 1200,
      temperature: 0.2,
    })
    const text = textIn(reply)
    if (!text) return failed(`AI provider did not return a review${whyNot(reply)}. ${CHECK_PROVIDER}`)
    return { ok: true, review: stripFences(text) }
  } catch (error) {
    return failed(`Could not review the changes: ${redactCredentials(messageOf(error))}`)
  }
}

/** What a git that fails has to say counts as no changes. */
async function diffOf(root: string, ...options: string[]): Promise<string> {
  const { code, stdout } = await git(root, ['diff', ...options, ...PLAIN_DIFF], { maxOutput: DIFF_CAP })
  return code === 0 && stdout.trim() ? stdout : ''
}

/** A diff with the files behind it that git does not track yet, as far as there is room for them. */
async function withNewFiles(root: string, diff: string): Promise<string> {
  const listed = await git(root, ['ls-files', '--others', '--exclude-standard', '-z'])
  let all = diff
  for (const file of listed.stdout.split('\0').filter(Boolean)) {
    if (all.length >= DIFF_CAP) break
    const args = ['diff', '--no-index', ...PLAIN_DIFF, '--', '/dev/null', file]
    all += (await git(root, args, { maxOutput: DIFF_CAP })).stdout
  }
  return all.slice(0, DIFF_CAP)
}

const textIn = (reply: CompletionReply): string => (reply.ok ? reply.text.trim() : '')

/** The provider's own words inside a sentence, which sets its own full stop. */
const whyNot = (reply: CompletionReply): string =>
  !reply.ok && reply.error ? `: ${redactCredentials(reply.error).replace(/\.$/, '')}` : ''

/** Models put a fence around their answer all the same. */
function stripFences(text: string): string {
  return text
    .replace(/^[ \t]*```[\w-]*[ \t]*$/gm, '')
    .replace(/\n?```[\w-]*\s*$/, '')
    .trim()
}

const firstLines = (text: string): string =>
  text
    .split(/\r?\n/)
    .filter((line) => line.trim())
    .slice(0, MAX_MESSAGE_LINES)
    .map((line) => line.trimEnd().slice(0, MAX_LINE))
    .join('\n')

const failed = (error: string) => ({ ok: false, error }) as const
