import { localize } from '../../../../shared/run/vocabulary.ts'
import { dispatchSlashCommand, expandedCommand } from '../../../services/slash.ts'
import { endEarly } from '../completion/endings.ts'
import { setSessionTaskMode } from '../session/modes.ts'
import type { Run } from './run.ts'

/** A command with anything behind it, over several lines too. */
const COMMAND = /^\/([a-z0-9][a-z0-9_-]*)(?:\s+(.*))?$/s

/**
 * Looks whether the user has typed a command. The text of a command file takes the place of what was typed, for this
 * run alone. False when no model is needed for the answer: the run has ended then.
 */
export function resolveSlash(run: Run): boolean {
  const { params, workspace, sink } = run
  const asked = params.messages.at(-1)
  if (params.task !== 'chat' || asked?.role !== 'user' || !asked.content) return true

  const found = dispatchSlashCommand({ raw: asked.content, workspace })
  if (found.kind === 'task-mode') {
    const { taskMode, notice } = found
    setSessionTaskMode(params.sessionId, taskMode)
    sink.notice('mode', `\n[/slash] ${notice}\n`)
    sink.emit({ type: 'task_mode', taskMode })
    return end(run, `Task mode switched to ${taskMode} — nothing to build in this turn.`)
  }
  if (found.kind === 'unknown') {
    sink.notice('sys', `\n[/slash] ${found.notice}\n`)
    return end(run, `Slash command not recognized — nothing ran. ${found.notice.slice(0, 200)}`)
  }

  // The text of a command may begin with another one.
  const text = found.kind === 'custom' ? found.expanded : asked.content
  const [, name, rest = ''] = COMMAND.exec(text.trim()) ?? []
  const expanded = name ? expandedCommand(name, rest, workspace) : text
  if (expanded === null) {
    const unknown = localize(unknownCommand(name), run.settings.language)
    sink.notice('cmd', unknown)
    sink.emit({
      type: 'message_end',
      usage: { inputTokens: 0, outputTokens: 0, costUsd: 0 },
      stopReason: 'end_turn',
    })
    return end(run, `${unknown} Nothing ran.`)
  }
  const content = name ? `${expanded}\n\n[custom command: /${name}]` : expanded
  run.typed.set(content, asked.content)
  run.params = { ...params, messages: params.messages.with(-1, { ...asked, content }) }
  return true
}

const unknownCommand = (name = '') => ({
  en: `Unknown command '/${name}' — try /help to list available commands.`,
  ar: `أمر غير معروف '/${name}' — جرّب /help لعرض الأوامر المتاحة.`,
})

function end(run: Run, note: string): false {
  run.sink.emit({ type: 'command_answered' })
  endEarly(run, { outcome: 'completed', note })
  return false
}
