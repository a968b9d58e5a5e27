/*
 * Takes feedback from a form, has it saved over the bridge, and shows the entries saved so far.
 * `Compose` holds the draft and calls back after a successful save, which makes the page load the
 * history again. Saving does not send anything from here: the user copies the latest entry as
 * markdown or opens the folder. Notices go through the store, with fixed texts in both languages
 * where the bridge gives no reason of its own.
 */
import { Check, Copy, FolderOpen, Mail, Send } from 'lucide-react'
import { useState } from 'react'
import { APP_VERSION } from '../../../../shared/base/version.ts'
import type { FeedbackEntry } from '../../../../shared/bridge/settings.ts'
import { useLoad } from '../../../hooks/useLoad.ts'
import { useNumerals, useT, useText } from '../../../hooks/useT.ts'
import { copyText } from '../../../lib/clipboard.ts'
import { errorTextOf } from '../../../lib/errors.ts'
import { formatDay } from '../../../lib/format/timeOfDay.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { ask, bridgeCall } from '../../../store/bridge.ts'
import { Button } from '../../ui/Button.tsx'
import { TextArea, TextInput } from '../../ui/inputs.tsx'
import { Stamp } from '../../ui/marks.tsx'
import { SegmentedControl } from '../../ui/SegmentedControl.tsx'
import { Spinner } from '../../ui/Spinner.tsx'
import { SettingNote } from '../../ui/settings.tsx'
import { SettingCard } from '../kit/rows.tsx'
import { SettingsSection } from '../kit/SettingsSection.tsx'
import { keepKeys } from '../kit/usePending.ts'

/** Stands for the mailbox that the product will have. Until then its line is not drawn. */
const SUPPORT_ADDRESS = 'support@varova.invalid'

type Kind = FeedbackEntry['kind']

/**
 * `satisfies` makes the compiler demand a label for each kind, while the object keeps its exact
 * type. A new kind in the shared type therefore fails here until it is named. The order of the
 * keys is also the order of the choices in the form.
 */
const FEEDBACK_KINDS = {
  bug: { en: 'Bug', ar: 'مشكلة' },
  improvement: { en: 'Improvement', ar: 'تحسين' },
  feature: { en: 'Feature idea', ar: 'فكرة ميزة' },
  other: { en: 'Other', ar: 'أخرى' },
} satisfies Record<Kind, object>

/**
 * `Object.keys` is typed as plain strings; the cast holds because the object above has exactly the
 * kinds as its keys.
 */
const KIND_IDS = Object.keys(FEEDBACK_KINDS) as Kind[]
/**
 * Counted after trimming, so ' ab ' has a length of 2 and keeps the send button disabled.
 */
const SHORTEST = 3

const SAVED = {
  en: 'Saved on this device. Copy it to send it to us.',
  ar: 'حُفظ على هذا الجهاز. انسخه لترسله إلينا.',
}
const NOT_SAVED = { en: 'Save failed', ar: 'تعذّر الحفظ' }
const COPIED = { en: 'Copied — send it to our support channels', ar: 'نُسخ — أرسله إلى قنوات الدعم لدينا' }
const NOT_COPIED = { en: 'Copy failed', ar: 'تعذّر النسخ' }
const NOT_OPENED = { en: 'Could not open the folder', ar: 'تعذّر فتح المجلد' }

/** A box for suggestions. They stay on this machine until the user sends them. */
export function FeedbackSettings() {
  const t = useT()
  const text = useText()
  const { data, reload } = useLoad(() => ask('feedbackList'), [])
  // Also covers the time before the answer, so the history card stays away and copying is disabled
  // until there are entries.
  const entries = Array.isArray(data) ? data : []
  const { notify } = useAppStore.getState()

  async function copyLatest(): Promise<void> {
    // The first entry is taken as the latest, so this leans on the list coming newest first. With
    // no entry, no markdown or a failed copy, the condition ends up falsy and the same failure
    // notice is shown.
    const [latest] = entries
    const markdown = latest && (await bridgeCall('feedbackMarkdown', latest))
    notify(text(markdown && (await copyText(markdown)) ? COPIED : NOT_COPIED))
  }
  async function openFolder(): Promise<void> {
    const answer = await bridgeCall('feedbackOpenFolder')
    if (!answer?.ok) notify(text(NOT_OPENED))
  }

  return (
    <SettingsSection id="feedback">
      <Compose onSaved={reload} />
      {entries.length > 0 && (
        <SettingCard title="feedback.history">
          <History entries={entries} />
        </SettingCard>
      )}
      <SettingCard>
        {!SUPPORT_ADDRESS.endsWith('.invalid') && (
          <p className="set-note">
            <Mail size={14} aria-hidden /> {t('feedback.contactUs')}: <code dir="ltr">{SUPPORT_ADDRESS}</code>
          </p>
        )}
        <div className="set-actions">
          <Button disabled={entries.length === 0} onClick={() => void copyLatest()}>
            <Copy size={14} aria-hidden />
            {t('feedback.copyLast')}
          </Button>
          <Button onClick={() => void openFolder()}>
            <FolderOpen size={14} aria-hidden />
            {t('feedback.openFolder')}
          </Button>
        </div>
        <SettingNote>{t('feedback.privacyNote')}</SettingNote>
      </SettingCard>
    </SettingsSection>
  )
}

function Compose({ onSaved }: { onSaved: () => void }) {
  const t = useT()
  const text = useText()
  const [kind, setKind] = useState<Kind>('improvement')
  const [message, setMessage] = useState('')
  const [contact, setContact] = useState('')
  // On unless the user unticks it. Like the kind and the contact, the choice stays as it is after
  // a save, and only the message is emptied.
  const [isWithDiagnostics, setWithDiagnostics] = useState(true)
  const [isSaving, setSaving] = useState(false)
  // Set by a successful save and kept until the next one replaces it, so the stamp stays while a
  // new message is typed.
  const [savedId, setSavedId] = useState<string | null>(null)

  async function send(): Promise<void> {
    const { notify } = useAppStore.getState()
    // Disables the button while the request runs, so a second click cannot save the same message
    // again.
    setSaving(true)
    try {
      // The optional parts are spread in: an empty string or false spreads to nothing, so the key
      // is absent instead of blank. A contact of spaces alone trims to an empty string and is left
      // out too.
      const answer = await ask('feedbackSave', {
        kind,
        message: message.trim(),
        ...(contact.trim() && { contact: contact.trim() }),
        ...(isWithDiagnostics && { diagnostics: diagnostics() }),
      })
      // A refused save leaves the draft in the box for another try. The `finally` below still runs
      // after this return and frees the button.
      if (!answer?.ok) return notify(answer?.error || text(NOT_SAVED))
      setSavedId(answer.entry.id)
      setMessage('')
      notify(text(SAVED))
      // Comes after the save has been confirmed, because the reload it starts has to find the new
      // entry.
      onSaved()
    } catch (error) {
      // Reached when the bridge call itself throws; a refusal that comes as an answer is handled
      // above.
      notify(errorTextOf(error) || text(NOT_SAVED))
    } finally {
      setSaving(false)
    }
  }

  return (
    <SettingCard title="feedback.compose">
      <div className="compose">
        <SegmentedControl
          ariaLabel={t('feedback.compose')}
          value={kind}
          options={KIND_IDS.map((value) => ({ value, label: text(FEEDBACK_KINDS[value]) }))}
          onChange={setKind}
        />
        <TextArea
          dir="auto"
          rows={5}
          aria-label={t('feedback.title')}
          placeholder={t('feedback.placeholder')}
          value={message}
          onChange={({ target }) => setMessage(target.value)}
          onKeyDown={keepKeys}
        />
        <TextInput
          dir="auto"
          aria-label={t('feedback.contact')}
          placeholder={t('feedback.contact')}
          value={contact}
          onChange={({ target }) => setContact(target.value)}
          onKeyDown={keepKeys}
        />
        <label>
          <input
            type="checkbox"
            checked={isWithDiagnostics}
            onChange={({ target }) => setWithDiagnostics(target.checked)}
          />
          {t('feedback.diag')}
        </label>
        <footer>
          <Button
            variant="primary"
            disabled={isSaving || message.trim().length < SHORTEST}
            onClick={() => void send()}
          >
            {isSaving ? <Spinner /> : <Send size={14} className="points" aria-hidden />}
            {t(isSaving ? 'feedback.sending' : 'feedback.send')}
          </Button>
          {savedId && (
            <Stamp tone="ok">
              <Check size={12} aria-hidden />
              {t('feedback.saved')} · <bdi dir="ltr">{savedId}</bdi>
            </Stamp>
          )}
        </footer>
      </div>
    </SettingCard>
  )
}

/**
 * Read from the store at the moment of sending, so the entry gets the settings as they are then.
 * Of the recent folders only their number goes in, not their paths.
 */
function diagnostics(): NonNullable<FeedbackEntry['diagnostics']> {
  const { language, recentPaths } = useAppStore.getState().settings
  return {
    appVersion: APP_VERSION,
    platform: navigator.platform,
    language,
    workspacesOpened: recentPaths.length,
    sessions: 0,
  }
}

/**
 * The kind comes from stored data, so a value without a label falls back to the raw kind instead
 * of breaking the list. The full message is in the title as well.
 */
function History({ entries }: { entries: readonly FeedbackEntry[] }) {
  const text = useText()
  const digits = useNumerals()
  const language = useAppStore((s) => s.settings.language)
  return (
    <ul className="set-records">
      {entries.map(({ id, at, kind, message }) => (
        <li key={id}>
          <Stamp>{text(FEEDBACK_KINDS[kind] ?? kind)}</Stamp>
          <span dir="auto" title={message}>
            {message}
          </span>
          <time>{digits(formatDay(at, language))}</time>
        </li>
      ))}
    </ul>
  )
}
