/*
 * Draws the page where shortcuts are looked up and rebound. The user's own keys live in the store
 * as a map from action to key combination, and the page writes a complete new map for a new key, a
 * single reset and a full reset alike. The list of bindable actions remembers which one is waiting
 * for keys, and a key layer catches the next press while one is. Each row works out from the same
 * map whether its keys collide with another action or a built-in shortcut. Below it, the shortcut
 * sheet is listed for reading only.
 */
import { Keyboard, RotateCcw } from 'lucide-react'
import { useState } from 'react'
import {
  type ActionId,
  actionOf,
  type Bindings,
  effectiveShortcut,
  keyComboOf,
  offeredActions,
  ownShortcut,
  REBINDABLE_ACTIONS,
} from '../../../commands/bindings.ts'
import { COMMANDS } from '../../../commands/table.ts'
import { useT, useText } from '../../../hooks/useT.ts'
import type { Text } from '../../../i18n/dictionary.ts'
import { isolated } from '../../../i18n/translator.ts'
import { useKeyLayer } from '../../../lib/keyLayers.ts'
import { MOD_KEY } from '../../../lib/platform.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { KeyRows } from '../../shortcuts/KeyRows.tsx'
import { shortcutSheet } from '../../shortcuts/sheet.ts'
import { Button } from '../../ui/Button.tsx'
import { Kbd, Stamp } from '../../ui/marks.tsx'
import { SettingNote } from '../../ui/settings.tsx'
import { ActionRow, Row, SettingCard } from '../kit/rows.tsx'
import { SettingsSection } from '../kit/SettingsSection.tsx'

const TEXTS: Readonly<Record<ActionId, { label?: Text; hint: Text }>> = {
  'toggle-settings': {
    hint: {
      en: 'Default Ctrl+, — also bound in the app menu; the menu key keeps working.',
      ar: 'الافتراضي \u2068Ctrl+,\u2069 — وهو في قائمة التطبيق أيضاً، ويبقى مفتاح القائمة عاملاً.',
    },
  },
  'new-session': {
    hint: {
      en: 'Default Ctrl+N — handled in the app shell; override adds your key.',
      ar: 'الافتراضي \u2068Ctrl+N\u2069 — تعالجه نافذة التطبيق، وربطك يضيف مفتاحك إليه.',
    },
  },
  'focus-composer': {
    hint: { en: 'Jumps the caret into the chat composer.', ar: 'ينقل المؤشر إلى حقل كتابة المحادثة.' },
  },
  'toggle-sidebar': {
    hint: {
      en: 'Default Ctrl+B — handled in the app shell; override adds your key.',
      ar: 'الافتراضي \u2068Ctrl+B\u2069 — تعالجه نافذة التطبيق، وربطك يضيف مفتاحك إليه.',
    },
  },
  'toggle-theme': {
    label: { en: 'Toggle theme', ar: 'تبديل السمة' },
    hint: {
      en: 'Cycles the same theme order as the title-bar button.',
      ar: 'يمرّ على السمات بترتيب زر شريط العنوان نفسه.',
    },
  },
  'stop-run': {
    hint: {
      en: 'Aborts the active run (no-op while idle).',
      ar: 'يوقف التشغيل الجاري (ولا يفعل شيئاً عند الخمول).',
    },
  },
}

/**
 * Falls back to the label of the command behind the action. With the table above, 'toggle-theme'
 * brings its own label and 'stop-run' takes that of its command.
 */
const labelOf = (id: ActionId): Text => TEXTS[id].label ?? COMMANDS[REBINDABLE_ACTIONS[id].command].label

/**
 * Expects the whole map, not a change to it: callers remove a shortcut by leaving its entry out,
 * and an empty map removes them all.
 */
const save = (shortcuts: Record<string, string>) => useAppStore.getState().updateSettings({ shortcuts })

export function ShortcutsSettings() {
  const t = useT()
  return (
    <SettingsSection id="shortcuts">
      <Bindables />
      <SettingCard>
        <ActionRow
          k="settings.shortcuts.openOverlay"
          action="settings.shortcuts.show"
          icon={<Keyboard size={14} aria-hidden />}
          onClick={() => useAppStore.getState().setShortcuts(true)}
        />
      </SettingCard>
      {shortcutSheet().map(({ title, rows }) => (
        <SettingCard key={title} title={title}>
          <KeyRows rows={rows} />
        </SettingCard>
      ))}
      <SettingNote>{t('settings.shortcuts.honestNote')}</SettingNote>
    </SettingsSection>
  )
}

/** The actions whose keys can be chosen. One at a time waits for its new keys. */
function Bindables() {
  const t = useT()
  const bindings = useAppStore((s) => s.settings.shortcuts)
  // One id for the whole list instead of a flag per row, so two rows can't wait together. Moving
  // straight from one waiting row to another first blurs the old button, which sets null, and then
  // the click sets the new id.
  const [awaited, setAwaited] = useState<ActionId | null>(null)
  // Above the dialog and the user's own shortcuts: until it has its keys, nobody else hears any.
  useKeyLayer(awaited !== null, (event) => {
    // Escape is sorted out before the combination is read, so it cancels the wait and can't be
    // bound here.
    const keys = event.key === 'Escape' ? undefined : keyComboOf(event)
    // The spread keeps the other actions' keys and replaces an earlier choice for this one. A
    // collision is not refused: the combination is saved, and the remarks on the rows tell of it.
    if (awaited && keys) save({ ...bindings, [awaited]: keys })
    // A press that yields no combination falls through both conditions, so the row goes on
    // waiting. It is still taken, like the rest, by the return below.
    if (keys || event.key === 'Escape') setAwaited(null)
    return 'take'
  })
  return (
    <SettingCard title="settings.shortcuts.rebind">
      {offeredActions().map((id) => (
        <BindableRow
          key={id}
          id={id}
          bindings={bindings}
          isAwaited={awaited === id}
          onAwait={(on) => setAwaited(on ? id : null)}
        />
      ))}
      <div className="set-actions">
        <Button disabled={Object.keys(bindings).length === 0} onClick={() => save({})}>
          <RotateCcw size={14} aria-hidden />
          {t('settings.shortcuts.resetAll')}
        </Button>
      </div>
      <SettingNote>{t('settings.shortcuts.rebindNote')}</SettingNote>
    </SettingCard>
  )
}

/**
 * The whole map is passed and not just the row's own keys, since the remark has to compare them
 * with those of the other actions.
 */
interface BindableRowProps {
  id: ActionId
  bindings: Bindings
  isAwaited: boolean
  onAwait: (on: boolean) => void
}

/**
 * Shows an action with its keys in force, or '…' while it waits. The change button doubles as
 * cancel, and losing focus ends the wait as well, so the key layer can't stay active behind the
 * user's back. The stamp and the single reset appear only when the action has an entry of its own.
 */
function BindableRow({ id, bindings, isAwaited, onAwait }: BindableRowProps) {
  const t = useT()
  const text = useText()
  const isOwn = ownShortcut(bindings, id) !== undefined
  const reset = () => {
    // Builds a copy without this action's entry. The map in the store is not changed in place, and
    // the removed value in `_` is not used.
    const { [id]: _, ...others } = bindings
    save(others)
  }
  return (
    <Row
      k={labelOf(id)}
      hint={isAwaited ? 'settings.shortcuts.press' : TEXTS[id].hint}
      remark={remarkOn(id, bindings, text)}
    >
      {(label) => (
        <>
          {isOwn && (
            <Stamp tone="acc" title={t('settings.shortcuts.overridden')}>
              {t('settings.shortcuts.overridden')}
            </Stamp>
          )}
          <Kbd className={isAwaited ? 'is-awaited' : ''}>
            {isAwaited ? '…' : effectiveShortcut(bindings, id)}
          </Kbd>
          <Button
            variant={isAwaited ? 'primary' : 'ghost'}
            aria-label={`${t(isAwaited ? 'settings.shortcuts.cancel' : 'settings.shortcuts.change')}: ${label}`}
            onClick={() => onAwait(!isAwaited)}
            // Whoever goes on elsewhere, such as in the search box, wants to type there.
            onBlur={() => isAwaited && onAwait(false)}
          >
            {t(isAwaited ? 'settings.shortcuts.cancel' : 'settings.shortcuts.change')}
          </Button>
          {isOwn && (
            <Button
              variant="ghost"
              aria-label={`${t('settings.shortcuts.resetOne')}: ${label}`}
              onClick={reset}
            >
              {t('settings.shortcuts.resetOne')}
            </Button>
          )}
        </>
      )}
    </Row>
  )
}

/** Keys can do one thing only: whom these are taken from, or who has taken them. */
function remarkOn(id: ActionId, bindings: Bindings, text: (text: Text) => string): Text | undefined {
  // Say 'toggle-sidebar' has Ctrl+B and 'focus-composer' is then given Ctrl+B too. If actionOf
  // names 'focus-composer' as the owner, the sidebar's row says the keys are taken by it, while
  // the composer's row finds itself as owner, passes on to the search below and says it takes them
  // from the sidebar.
  const keys = effectiveShortcut(bindings, id)
  const owner = actionOf(keys, bindings)
  if (owner && owner !== id) {
    const name = text(labelOf(owner))
    return { en: `${keys} is taken by “${name}”`, ar: `${isolated(keys)} أخذه «${name}»` }
  }
  // Only a chosen combination that differs from the action's default can have taken keys from
  // something. Defaults get no such remark.
  if (!ownShortcut(bindings, id) || keys === REBINDABLE_ACTIONS[id].keys) return undefined
  // The action itself is skipped, or it would be found as its own loser.
  const loser = offeredActions().find((one) => one !== id && effectiveShortcut(bindings, one) === keys)
  // The sheet spells its keys with the platform's modifier while bindings use 'Ctrl', so the
  // modifier is swapped before comparing. String replace changes the first occurrence only, and
  // the rest must match exactly.
  const builtIn = shortcutSheet()
    .flatMap(({ rows }) => rows)
    .find(({ caps }) => caps.replace(MOD_KEY, 'Ctrl') === keys)
  // A rebindable action goes before a row of the sheet. When neither has these keys, the label is
  // undefined and no remark is made.
  const label = loser ? labelOf(loser) : builtIn?.label
  if (!label) return undefined
  const name = text(label)
  return { en: `Takes ${keys} from “${name}”`, ar: `يأخذ ${isolated(keys)} من «${name}»` }
}
