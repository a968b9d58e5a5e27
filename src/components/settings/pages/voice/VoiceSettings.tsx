/*
 * Draws the voice page: who turns speech into text, with which model, microphone and language, and
 * a live trial below. The rows are bound to settings fields, and the trial reads the stored
 * settings when it starts, so a changed choice counts from the next recording. The microphone row
 * lists devices only once its select is focused or clicked. The trial leaves recording and sending
 * to useVoiceTest and draws the phase that it reports.
 */
import { Mic, Square } from 'lucide-react'
import { useState } from 'react'
import { fields } from '../../../../../shared/settings/fields.ts'
import { useField } from '../../../../hooks/useField.ts'
import { useNow } from '../../../../hooks/useNow.ts'
import { useT, useText } from '../../../../hooks/useT.ts'
import { copyText } from '../../../../lib/clipboard.ts'
import { showToast } from '../../../../lib/toasts.ts'
import { Button } from '../../../ui/Button.tsx'
import { SelectInput } from '../../../ui/inputs.tsx'
import { Spinner } from '../../../ui/Spinner.tsx'
import { SettingNote } from '../../../ui/settings.tsx'
import { ChoiceRow, Row, SettingCard, SwitchRow, TextRow } from '../../kit/rows.tsx'
import { SettingsSection } from '../../kit/SettingsSection.tsx'
import { testFailure } from './failures.ts'
import { useVoiceTest } from './useVoiceTest.ts'

/** Who turns speech into text, and the model that they take for it. */
const ASR_PROVIDERS = {
  auto: { label: { en: 'Auto', ar: 'تلقائي' }, model: { en: 'active provider', ar: 'المزوّد النشط' } },
  openai: { label: 'OpenAI', model: 'whisper-1' },
  groq: { label: 'Groq', model: 'whisper-large-v3' },
  zai: { label: 'Z.AI', model: 'glm-asr-2512' },
  off: { label: { en: 'Off', ar: 'إيقاف' }, model: '—' },
} as const

/**
 * Picked out of the table above, so that each name is written once. A provider added there needs
 * its line here as well.
 */
const LABELS = {
  auto: ASR_PROVIDERS.auto.label,
  openai: ASR_PROVIDERS.openai.label,
  groq: ASR_PROVIDERS.groq.label,
  zai: ASR_PROVIDERS.zai.label,
  off: ASR_PROVIDERS.off.label,
}

export function VoiceSettings() {
  const t = useT()
  const text = useText()
  // Needed here only for the placeholder of the model field: with groq chosen, an empty field
  // shows "whisper-large-v3". The value has to be a key of ASR_PROVIDERS, or the lookup of its
  // model throws.
  const [provider] = useField(fields.speechProvider)
  return (
    <SettingsSection id="voice">
      <SettingCard>
        <ChoiceRow k="settings.voice.asrProvider" of={fields.speechProvider} labels={LABELS} />
        <TextRow
          k="settings.voice.asrModel"
          of={fields.speechModel}
          placeholder={text(ASR_PROVIDERS[provider].model)}
          mono
        />
        <MicrophoneRow />
        <TextRow k="settings.voice.language" of={fields.spokenLanguage} placeholder="en-US" mono />
        <SwitchRow k="settings.voice.autoSend" of={fields.sendSpoken} />
      </SettingCard>
      <SettingCard title="settings.voice.test">
        <LiveTest />
      </SettingCard>
      <SettingNote>{t('settings.voice.note')}</SettingNote>
    </SettingsSection>
  )
}

/**
 * Lets the user pick an input device by its deviceId. Devices without an id are left out, since an
 * empty value already means the system default. A device without a name is numbered by its place,
 * so the second in the list reads "Microphone 2". Where the browser offers no mediaDevices, or
 * listing fails, the list stays as it was.
 */
function MicrophoneRow() {
  const text = useText()
  const [chosen, choose] = useField(fields.microphone)
  const [found, setFound] = useState<readonly MediaDeviceInfo[]>([])
  // Read anew each time it is opened: the names are there only after the first permission.
  const look = () =>
    void navigator.mediaDevices
      ?.enumerateDevices()
      .then((devices) => setFound(devices.filter(({ kind, deviceId }) => kind === 'audioinput' && deviceId)))
      .catch(() => {})
  // A stored device can be absent from the list, because the list has not been read yet or the
  // device is unplugged. It then gets an option of its own, as otherwise the select would have no
  // option matching its value. An empty choice needs none: the system default stands for it.
  const isListed = !chosen || found.some(({ deviceId }) => deviceId === chosen)
  return (
    <Row k="settings.voice.device">
      {(label) => (
        <SelectInput
          aria-label={label}
          value={chosen}
          onFocus={look}
          onClick={look}
          onChange={({ target }) => choose(target.value)}
        >
          <option value="">
            {text({ en: 'System default microphone', ar: 'ميكروفون النظام الافتراضي' })}
          </option>
          {!isListed && (
            <option value={chosen}>{text({ en: 'Chosen microphone', ar: 'الميكروفون المختار' })}</option>
          )}
          {found.map(({ deviceId, label: name }, at) => (
            <option key={deviceId} value={deviceId}>
              {name || text({ en: `Microphone ${at + 1}`, ar: `ميكروفون ${at + 1}` })}
            </option>
          ))}
        </SelectInput>
      )}
    </Row>
  )
}

/**
 * One button in two shapes: it stops while recording and starts in the other phases. A transcript
 * or a failure is part of its phase, so it stays on screen until the next start replaces it.
 */
function LiveTest() {
  const t = useT()
  const text = useText()
  const { test, start, stop } = useVoiceTest()
  const { phase } = test
  // Both phases lock the button: "asking" until the microphone is open or refused, "busy" until
  // the transcript or its failure is there.
  const isWaiting = phase === 'busy' || phase === 'asking'
  const copy = async (transcript: string) => {
    const done = { en: 'Transcript copied', ar: 'نُسخ النص' }
    if (await copyText(transcript)) showToast({ severity: 'success', title: text(done) })
  }
  return (
    <>
      <div className="set-actions">
        {phase === 'recording' ? (
          <Button variant="primary" onClick={() => void stop()}>
            <Square size={14} aria-hidden />
            <span>
              {t('settings.voice.stop')} · <Seconds since={test.since} />
            </span>
          </Button>
        ) : (
          <Button variant="primary" disabled={isWaiting} aria-busy={isWaiting} onClick={() => void start()}>
            {isWaiting ? <Spinner /> : <Mic size={14} aria-hidden />}
            {t('settings.voice.record')}
          </Button>
        )}
        <span className="set-beside">{t('settings.voice.testHint')}</span>
      </div>
      {phase === 'ok' && (
        <div className="voice-heard" role="status">
          <p dir="auto">{test.text}</p>
          <Button variant="ghost" onClick={() => void copy(test.text)}>
            {t('settings.voice.copy')}
          </Button>
        </div>
      )}
      {phase === 'fail' && (
        <p className="voice-heard is-bad" role="alert" dir="auto">
          {text(testFailure(test.code))}
        </p>
      )}
    </>
  )
}

function Seconds({ since }: { since: number }) {
  const now = useNow(1000)
  // The clock value can be older than the start of the recording. If it lies 400 ms before, the
  // floor gives -1 and the lower bound makes it 0s; 2,700 ms after the start reads 2s.
  return <span dir="ltr">{Math.max(0, Math.floor((now - since) / 1000))}s</span>
}
