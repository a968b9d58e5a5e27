import type { CommandId } from '../../../commands/table.ts'
import type { Bilingual, Text } from '../../../i18n/dictionary.ts'
import type { AppStore } from '../../../store/appStore.ts'

/** What choosing a row of the menu does. */
export interface SlashRow {
  /** Sends the word at once, writes it for the user to go on, or does it without a word in the conversation. */
  way: 'send' | 'write' | 'act'
  /** What may follow the word. */
  argument?: Text
  /** What it does in place of the command's own way. */
  act?(store: AppStore): void
}

const send: SlashRow = { way: 'send' }
const write: SlashRow = { way: 'write' }
const act: SlashRow = { way: 'act' }
const writeWith = (argument: Text): SlashRow => ({ way: 'write', argument })

interface SlashGroup {
  title: Bilingual
  rows: { readonly [Id in CommandId]?: SlashRow }
}

/** The menu behind "/", in its order. */
export const SLASH_GROUPS: readonly SlashGroup[] = [
  {
    title: { en: 'Session', ar: 'الجلسة' },
    rows: {
      clear: send,
      compact: send,
      rewind: write,
      undo: send,
      continueTask: send,
      fork: send,
      export: send,
      goal: writeWith('slash.arg.goal'),
      schedule: act,
      handoff: send,
    },
  },
  {
    title: { en: 'Context', ar: 'السياق' },
    rows: { init: write, context: write, cost: write, dna: write },
  },
  {
    title: { en: 'Build & review', ar: 'البناء والمراجعة' },
    rows: {
      build: act,
      // Typed, the word changes what the agent may do as well.
      plan: { way: 'act', act: (store) => store.setTaskMode('plan') },
      debug: act,
      review: send,
      tests: writeWith({ en: 'file', ar: 'file' }),
      diff: writeWith('slash.arg.path'),
      test: writeWith('slash.arg.command'),
      explain: writeWith('slash.arg.file'),
      commit: send,
      pr: send,
      grill: writeWith('slash.arg.topic'),
      changelog: send,
      flows: send,
    },
  },
  {
    title: { en: 'Agent', ar: 'الوكيل' },
    rows: {
      effort: write,
      switchModel: writeWith('slash.arg.model'),
      profile: writeWith('slash.arg.profile'),
      nextMode: act,
      budget: send,
    },
  },
  {
    title: { en: 'App', ar: 'التطبيق' },
    rows: { openSettings: act, nextTheme: act, lang: act, toggleTerminal: write, help: send },
  },
  {
    title: { en: 'Panels', ar: 'اللوحات' },
    rows: {
      'view:git': act,
      mcp: writeWith('slash.arg.mcpid'),
      skills: writeWith('slash.arg.skill'),
      'view:usage': act,
      'view:library': act,
      'view:prompts': act,
    },
  },
]
