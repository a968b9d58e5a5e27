/*
 * Holds the field for the commit message and everything that can fill it: the user, a model, or a
 * suggestion from the chat. They all write to commitMessage in the store, and the commit reads it
 * from there, trimmed. Committing runs through the work object shared with the list of changes;
 * the writers have actions of their own, so the user can go on staging while a model writes.
 */
import { Check, GitPullRequestArrow, MessageSquareText, Sparkles } from 'lucide-react'
import { type KeyboardEvent, useEffect } from 'react'
import { type Actions, useActions } from '../../../hooks/useActions.ts'
import { useT } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { Button, IconButton } from '../../ui/Button.tsx'
import { Spinner } from '../../ui/Spinner.tsx'
import { commitOutcome } from './commitOutcome.ts'
import { type Described, describeChanges, generateMessage } from './generate.ts'
import { useStyleMatch } from './useStyleMatch.ts'

interface CommitAreaProps {
  /** Of the last commits. */
  subjects: readonly string[]
  /**
   * Locks the commit and makes the button's tooltip give the reason.
   */
  hasConflicts: boolean
  work: Actions
}

/** The message of the next commit, which the user or a model writes, and the commit itself. */
export function CommitArea({ subjects, hasConflicts, work }: CommitAreaProps) {
  const t = useT()
  // Kept in the store and not in the component, so a draft outlives closing the page and others
  // can set it.
  const message = useAppStore((s) => s.commitMessage)
  const { change, gitCommit, notify } = useAppStore.getState()
  const text = message.trim()
  // The button and the Enter key both go by this one condition. Any action of work blocks it, so
  // staging that runs through it cannot overlap with a commit.
  const canCommit = text !== '' && !hasConflicts && work.busy === null
  useSuggestion(t('git.suggested'))

  const commit = () =>
    void work.run('commit', async () => {
      // An empty hash means nothing was staged: the user is told so and the message stays. A hash
      // is shown by its first seven characters, and the message may then be cleared.
      const outcome = commitOutcome(await gitCommit(text), t)
      notify(outcome.message)
      // The next one may have been begun meanwhile.
      if (outcome.clear) change((s) => (s.commitMessage.trim() === text ? { commitMessage: '' } : {}))
    })

  function onKeyDown(event: KeyboardEvent): void {
    // Shift and Enter make a new line. While an input method is composing, Enter belongs to it and
    // confirms a word, so it must not commit.
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
    // Done before the check, so that Enter adds no line even when a commit is not possible.
    event.preventDefault()
    if (canCommit) commit()
  }

  return (
    <footer className="git-commit">
      <div className="git-message">
        <textarea
          className="input"
          rows={1}
          // Empty, it goes the way of the page, with its placeholder.
          dir={message ? 'auto' : undefined}
          value={message}
          aria-label={t('git.commitMsg')}
          placeholder={t('git.commitMsg')}
          onChange={({ target }) => change({ commitMessage: target.value })}
          onKeyDown={onKeyDown}
        />
        <Writers subjects={subjects} />
      </div>
      <Button
        variant="primary"
        disabled={!canCommit}
        title={hasConflicts ? t('git.conflict.title') : undefined}
        onClick={commit}
      >
        {work.busy === 'commit' ? <Spinner size={13} /> : <Check size={14} aria-hidden />}
        {t('git.commit')}
      </Button>
    </footer>
  )
}

/** The ways to have the message written. Each fills the field when it is done, over what stands there. */
function Writers({ subjects }: { subjects: readonly string[] }) {
  const t = useT()
  const workspace = useAppStore((s) => s.workspace)
  const [isMatched, toggleMatch] = useStyleMatch()
  // Two sets of actions, so a message and a description can be written side by side. Whichever
  // finishes last stands in the field.
  const message = useActions()
  const description = useActions()

  function fill(commitMessage: string): void {
    // Writing takes time and the user may have opened another folder meanwhile. The text is then
    // dropped, as it describes the changes of the folder it was begun in.
    const { workspace: now, change } = useAppStore.getState()
    if (now === workspace) change({ commitMessage })
  }
  // With matching on, the answer is fitted to the recent subjects: where most are conventional,
  // "Add login" becomes "feat: add login". Null leaves it as the model wrote it.
  const generate = () =>
    message.run('message', async () => fill(await generateMessage(workspace, isMatched ? subjects : null, t)))
  const describe = (kind: Described) =>
    description.run(kind, async () => {
      // Null says there was nothing to describe, which is a notice and no failure; the field keeps
      // its text. An answer without text fails instead.
      const written = await describeChanges(kind, workspace, t)
      if (written === null) useAppStore.getState().notify(t('git.noChanges'))
      else fill(written)
    })

  const isThinking = message.busy !== null
  const match = t(isMatched ? 'git.styleMatch.on' : 'git.styleMatch.off')
  return (
    <div className="git-writers">
      <IconButton
        aria-label={t('git.aiCommit')}
        title={t(isThinking ? 'chat.thinking' : 'git.aiCommit')}
        disabled={isThinking}
        onClick={() => void generate()}
      >
        {isThinking ? <Spinner size={13} /> : <Sparkles size={14} aria-hidden />}
      </IconButton>
      <IconButton
        active={isMatched}
        aria-pressed={isMatched}
        aria-label={t('git.styleMatch')}
        title={match}
        onClick={toggleMatch}
      >
        Aa
      </IconButton>
      {DESCRIPTIONS.map(({ kind, label, icon: Icon }) => (
        <Button
          key={kind}
          variant="ghost"
          title={t(label)}
          disabled={description.busy !== null}
          onClick={() => void describe(kind)}
        >
          {description.busy === kind ? <Spinner size={13} /> : <Icon size={13} aria-hidden />}
          {t(description.busy === kind ? 'git.aiWorking' : label)}
        </Button>
      ))}
    </div>
  )
}

/**
 * The kind picks the task for the model and is also the name of the running action, so only that
 * button shows the spinner. Standing below its use is fine, as it is first read on render.
 */
const DESCRIPTIONS = [
  { kind: 'commit', label: 'git.aiCommit', icon: MessageSquareText },
  { kind: 'pr', label: 'git.aiPR', icon: GitPullRequestArrow },
] as const

/** What the chat suggests goes into the field once, also when it came while the page was closed. */
function useSuggestion(notice: string): void {
  const suggestion = useAppStore((s) => s.commitSuggestion)
  useEffect(() => {
    // Also ends the run that follows the clearing below, which finds no suggestion left.
    if (!suggestion) return
    const { change, notify } = useAppStore.getState()
    // Both go in one change: the text moves to the field, over any draft, and the suggestion is
    // gone, so opening the page again does not bring it back.
    change({ commitMessage: suggestion.text, commitSuggestion: null })
    notify(notice)
  }, [suggestion, notice])
}
