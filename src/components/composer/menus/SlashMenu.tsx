/*
 * Lists the slash commands that match the draft and carries out the chosen one. Rows from
 * SLASH_GROUPS, cut down to those offered in the present state, come before the user's own
 * commands; both are brought to one shape, filtered by prefix and handed to ChoiceMenu. Depending
 * on its row, a choice sends the word, writes it into the draft or runs the command at once.
 */
import { PERMISSION_MODES } from '../../../../shared/run/vocabulary.ts'
import { isOffered, runCommand } from '../../../commands/run.ts'
import { COMMANDS, type CommandId } from '../../../commands/table.ts'
import { useLoad } from '../../../hooks/useLoad.ts'
import { useT, useText } from '../../../hooks/useT.ts'
import type { Text } from '../../../i18n/dictionary.ts'
import { nextInCycle } from '../../../lib/cycle.ts'
import { type AppStore, useAppStore } from '../../../store/appStore.ts'
import { fillDraft, setDraftText, useDraft } from '../../../store/conversation/draft.ts'
import { focusEnd } from '../field.ts'
import { sendWord } from '../send.ts'
import { type Choice, ChoiceMenu } from './ChoiceMenu.tsx'
import { customCommands } from './customCommands.ts'
import { SLASH_GROUPS, type SlashRow } from './slashRows.ts'

/** The commands whose word begins with what is typed: the program's own, and behind them those of the user. */
export function SlashMenu() {
  const t = useT()
  const text = useText()
  const typed = useDraft((s) => s.text).toLowerCase()
  const workspace = useAppStore((s) => s.workspace)
  // Joined into a string because a new array would count as a change at each store update; equal
  // strings do not.
  const offered = useAppStore((s) => offeredIds(s).join())
  const nextMode = useAppStore((s) => nextInCycle(PERMISSION_MODES, s.settings.permissionMode))
  const { data: customs } = useLoad(() => customCommands(workspace), [workspace])

  // The label of nextMode names the mode that a press would lead to, so it is worked out from the
  // current one.
  const describe = (id: CommandId) =>
    id === 'nextMode'
      ? t(`palette.mode.${nextMode}`, `Permission mode: ${nextMode}`)
      : text(COMMANDS[id].label)
  const own = SLASH_GROUPS.flatMap(({ title, rows }) =>
    (Object.entries(rows) as [CommandId, SlashRow][])
      .filter(([id]) => offered.split(',').includes(id))
      .map(([id, row]) => ({
        word: `/${COMMANDS[id].slash}`,
        group: text(title),
        description: describe(id),
        argument: row.argument,
        choose: () => choose(id, row),
      })),
  )
  // Until the user's commands have loaded there are none, and the program's own rows stand alone.
  const written = (customs ?? []).map(({ name, description, source }) => ({
    word: `/${name}`,
    group: text({ en: 'Custom commands', ar: 'أوامر مخصصة' }),
    description: description?.trim() || text(source === 'workspace' ? 'slash.custom.noDesc' : USER_COMMAND),
    argument: source === 'workspace' ? WORKSPACE : USER,
    // Only written, not sent: the blank leaves room for arguments.
    choose: () => write(`/${name} `),
  }))
  // The whole draft is compared, so "/" alone keeps all rows. The id holds the group too, which
  // tells a custom command from a built-in one with the same word.
  const choices = [...own, ...written]
    .filter(({ word }) => word.startsWith(typed))
    .map(
      ({ word, group, description, argument, choose }): Choice => ({
        id: `${group}${word}`,
        group,
        isNamed: word === typed,
        choose,
        row: (
          <>
            <code dir="ltr">{word}</code>
            {/* Some texts begin with the word, which stands here already. */}
            <span>{description.replace(`${word} — `, '')}</span>
            {argument && <small dir="auto">{text(argument)}</small>}
          </>
        ),
      }),
    )
  return <ChoiceMenu label={t('slash.menu')} choices={choices} />
}

const USER_COMMAND: Text = { en: 'User command', ar: 'أمر مستخدم' }
const WORKSPACE: Text = { en: 'workspace', ar: 'مساحة العمل' }
const USER: Text = { en: 'user', ar: 'مستخدم' }

/**
 * The rows are fixed, so their ids are gathered once; only whether they are offered depends on the
 * store.
 */
const IDS = SLASH_GROUPS.flatMap(({ rows }) => Object.keys(rows) as CommandId[])
const offeredIds = (store: AppStore): CommandId[] => IDS.filter((id) => isOffered(id, store))

function choose(id: CommandId, { way, argument, act }: SlashRow): void {
  const word = `/${COMMANDS[id].slash}`
  const store = useAppStore.getState()
  // Written out already, a word that takes no more is meant to be sent.
  const isWritten = !argument && useDraft.getState().text.toLowerCase() === word
  // A 'write' row without an argument takes two steps: the first choice writes the word, and the
  // next finds it in the draft and sends it.
  if (way === 'send' || (way === 'write' && isWritten)) sendWord(word)
  else if (way === 'write') write(argument ? `${word} ` : word)
  else {
    // Emptied before the command runs, so that what the command itself puts into the draft is not
    // wiped.
    setDraftText('')
    if (act) act(store)
    else void runCommand(id, store)
  }
}

function write(text: string): void {
  fillDraft(text)
  focusEnd()
}
