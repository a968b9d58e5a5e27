/*
 * Lets the user pick a provider and asks for what it still needs: an address where the preset has
 * none, otherwise a key, and nothing for a keyless one. What is typed goes through `save` to the
 * provider's entry and is reported to the parent, which decides on the active provider later. The
 * line at the end tells from the same values whether the provider is ready.
 */
import { Check, Lock } from 'lucide-react'
import { useState } from 'react'
import {
  isProviderId,
  PROVIDER_IDS,
  PROVIDER_PRESETS,
  type ProviderId,
} from '../../../shared/models/providers.ts'
import { useT, useText } from '../../hooks/useT.ts'
import { useAppStore } from '../../store/appStore.ts'
import { AddressField } from '../settings/pages/providers/AddressField.tsx'
import { KeyField } from '../settings/pages/providers/KeyField.tsx'
import { KEYS_ARE_FORGOTTEN, useKeysLast, useProvider } from '../settings/pages/providers/useProvider.ts'
import { Button } from '../ui/Button.tsx'
import { Field, SelectInput } from '../ui/inputs.tsx'

interface ProviderStepProps {
  /** Tells whose key or address was typed; null once it is empty again. */
  onTyped: (id: ProviderId | null) => void
}

/** Who is to answer, and the key for it. A key is saved as it is typed; the active model stays. */
export function ProviderStep({ onTyped }: ProviderStepProps) {
  const t = useT()
  const text = useText()
  // The function is passed, not called, so the active provider is read once, for the first
  // drawing. After that the list goes its own way.
  const [id, setId] = useState(activeProvider)
  // Starts empty even if a key is stored: the field does not show that key, though it counts for
  // `isReady`.
  const [typed, setTyped] = useState('')
  // Hides the fields and its own button, and stays so when another provider is picked.
  const [isPutOff, putOff] = useState(false)
  const keysLast = useKeysLast()
  const { preset, entry, change } = useProvider(id)

  // Only the user knows where the provider of their own is reached. Its key may not even exist.
  const asksForAddress = preset.baseUrl === ''
  const asks = !preset.keyless && !isPutOff
  // An empty field falls back on the stored key.
  const given = asksForAddress ? entry.baseUrl : typed || entry.apiKey
  // Blanks alone are no key.
  const isReady = preset.keyless === true || Boolean(given?.trim())
  // Emptying the field also switches the provider off and tells the parent null.
  const save = (member: 'apiKey' | 'baseUrl', value: string) => {
    change({ [member]: value, enabled: value !== '' })
    onTyped(value ? id : null)
  }
  return (
    <>
      <Field label={t('settings.providers')}>
        <SelectInput
          value={id}
          onChange={(event) => {
            // The cast holds because the options are drawn from PROVIDER_IDS.
            setId(event.target.value as ProviderId)
            // Otherwise the key typed for one provider would stand in the field of the next and
            // count as its own.
            setTyped('')
          }}
        >
          {PROVIDER_IDS.map((one) => (
            <option key={one} value={one}>
              {PROVIDER_PRESETS[one].label}
            </option>
          ))}
        </SelectInput>
      </Field>
      {asks && asksForAddress && (
        <AddressField
          key={id}
          value={entry.baseUrl ?? ''}
          preset=""
          onChange={(address) => save('baseUrl', address)}
          isRefused={false}
        />
      )}
      {asks && !asksForAddress && (
        <KeyField
          key={id}
          value={typed}
          placeholder="sk-…"
          onChange={(key) => {
            setTyped(key)
            save('apiKey', key)
          }}
          isRefused={false}
        />
      )}
      <p className="onboard-note">
        <Lock size={12} aria-hidden />
        {keysLast ? t('onboard.key.localOnly') : text(KEYS_ARE_FORGOTTEN)}
      </p>
      <div className="provider-ready">
        <span role="status" data-ready={isReady ? '' : undefined}>
          {isReady ? <Check size={14} aria-hidden /> : <Lock size={13} aria-hidden />}
          {t(isReady ? 'onboard.key.ok' : 'onboard.key.missing')}
        </span>
        {asks && (
          <Button variant="ghost" onClick={() => putOff(true)}>
            {t('onboard.skipModel')}
          </Button>
        )}
      </div>
    </>
  )
}

function activeProvider(): ProviderId {
  const { provider } = useAppStore.getState().settings.model
  // The settings may name a provider that is not in the list, which the select could not show.
  return isProviderId(provider) ? provider : 'anthropic'
}
