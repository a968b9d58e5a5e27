import { useState } from 'react'
import type {
  ModelListing,
  ProviderCredentials,
  ProviderEnableResult,
} from '../../../../../shared/models/info.ts'
import {
  needsKey,
  PROVIDER_PRESETS,
  type ProviderId,
  type ProviderPreset,
} from '../../../../../shared/models/providers.ts'
import type { Changes } from '../../../../../shared/settings/patch.ts'
import type { ProviderEntry } from '../../../../../shared/settings/settings.ts'
import { useLoad } from '../../../../hooks/useLoad.ts'
import { useT } from '../../../../hooks/useT.ts'
import type { Text } from '../../../../i18n/dictionary.ts'
import { errorTextOf } from '../../../../lib/errors.ts'
import { isProviderConfigured } from '../../../../lib/providers.ts'
import { useAppStore } from '../../../../store/appStore.ts'
import { ask } from '../../../../store/bridge.ts'

/** How the provider answered when it was last asked for its models. */
export type Check = { ok: true; count: number } | { ok: false; error: string }
type Listing = 'verify' | 'models'

export interface Provider {
  preset: ProviderPreset
  entry: ProviderEntry
  change(members: Changes<ProviderEntry>): void

  /** Null as well once the key or the address has changed since. */
  check: Check | null
  /** Which question is under way. */
  asking: Listing | null
  /** A provider that we have no address for can't be asked. */
  canAsk: boolean
  list(how: Listing): Promise<void>

  enabling: boolean
  /** The fields for which the provider could not be enabled. */
  refused: NonNullable<ProviderEnableResult['fieldErrors']>
  enable(on: boolean): Promise<void>
}

/** One provider with what can be done to it. */
export function useProvider(id: ProviderId): Provider {
  const t = useT()
  const preset = PROVIDER_PRESETS[id]
  const entry = useAppStore((s) => s.settings.providers[id]) ?? NOTHING
  const [check, setCheck] = useAnswer<Check>(id)
  const [asking, setAsking] = useState<Listing | null>(null)
  const [enabling, setEnabling] = useState(false)
  const [refused, setRefused] = useAnswer<Provider['refused']>(id)
  const change = (members: Changes<ProviderEntry>) =>
    useAppStore.getState().updateSettings({ providers: { [id]: members } })

  async function list(how: Listing): Promise<void> {
    const credentials = credentialsOf(id)
    const fail = (error: string) => setCheck({ ok: false, error }, credentials)
    setAsking(how)
    setCheck(null)
    try {
      const { ok, models, error } = await LISTINGS[how](id, credentials)
      if (!ok) return fail(error || t('settings.verifyFailed'))
      // Without a single model, there was nothing to load.
      if (how === 'models' && models.length === 0) return fail(error || t('settings.models.none'))
      setCheck({ ok: true, count: models.length }, credentials)
      if (models.length > 0) {
        change({ lastModels: models, fetchedAt: Date.now(), lastModelWarning: null })
      }
    } catch (error) {
      fail(errorTextOf(error))
    } finally {
      setAsking(null)
    }
  }

  async function enable(on: boolean): Promise<void> {
    if (enabling) return
    setRefused(null)
    if (!on) return change({ enabled: false })
    const credentials = credentialsOf(id)
    setEnabling(true)
    try {
      const result = await ask('providerEnable', id, {
        ...credentials,
        curatedModels: [...preset.models],
        active: activeModel(),
      })
      if (result.ok) takeOver(result)
      else {
        setRefused(result.fieldErrors ?? null, credentials)
        if (result.error) useAppStore.getState().notify(result.error)
      }
    } catch (error) {
      // The key is there, and the provider may well answer a run: only its list is missing.
      change({
        enabled: true,
        lastModels: [...preset.models],
        lastModelWarning: `ENABLE_UNAVAILABLE: ${errorTextOf(error)}`,
      })
    } finally {
      setEnabling(false)
    }
  }

  function takeOver({ models, warning, adopt, defaultModel }: ProviderEnableResult): void {
    change({ enabled: true, lastModels: models, fetchedAt: Date.now(), lastModelWarning: warning ?? null })
    const chosen = adopt && defaultModel
    if (chosen) selectModel(id, chosen)
    const { notify } = useAppStore.getState()
    if (warning) notify(t('settings.providers.enabledWarn'))
    else if (chosen) notify(t('settings.providers.enabledAuto', null, { m: chosen }))
    else notify(t('settings.providers.enabled'))
  }

  const canAsk = Boolean(preset.baseUrl || entry.baseUrl?.trim())
  return { preset, entry, change, check, asking, canAsk, list, enabling, refused: refused ?? {}, enable }
}

/** What was said of a provider's key and address. It holds for as long as they stay as they were. */
function useAnswer<T>(id: ProviderId) {
  const [answer, setAnswer] = useState<{ value: T | null; to: ProviderCredentials }>()
  const now = credentialsOf(id)
  const holds = answer && answer.to.apiKey === now.apiKey && answer.to.baseUrl === now.baseUrl
  const set = (value: T | null, to = now) => setAnswer({ value, to })
  return [holds ? answer.value : null, set] as const
}

const NOTHING: ProviderEntry = {}

type Lister = (id: ProviderId, credentials: ProviderCredentials) => Promise<ModelListing<string>>

const LISTINGS: Record<Listing, Lister> = {
  verify: (id, credentials) => ask('providerVerify', id, credentials),
  async models(id, credentials) {
    const { models, ...outcome } = await ask('listModels', id, credentials)
    return { ...outcome, models: models.map((model) => model.id) }
  },
}

/** As they are now: a field may have changed since the card was drawn. */
function credentialsOf(id: ProviderId): ProviderCredentials {
  const { apiKey, baseUrl } = useAppStore.getState().settings.providers[id] ?? NOTHING
  const address = baseUrl || PROVIDER_PRESETS[id].baseUrl
  return { ...(apiKey !== undefined && { apiKey }), ...(address && { baseUrl: address }) }
}

/** The model in use. One that can't be called gives way to that of the provider which is enabled. */
function activeModel() {
  const { model, providers } = useAppStore.getState().settings
  const { provider } = model
  const entry = providers[provider]
  const isReady = !needsKey(provider) && isProviderConfigured(entry, PROVIDER_PRESETS[provider])
  return { provider, model: model.model, hasKey: isReady || Boolean(entry?.apiKey?.trim()) }
}

/** Makes a model the active one. How it thinks and how much it may say stay as they are. */
export function selectModel(provider: ProviderId, model: string): void {
  const { settings, updateSettings } = useAppStore.getState()
  updateSettings({ model: { ...settings.model, provider, model } })
}

/** Makes a provider's first model the active one when the present one can't be called. */
export function selectIfNeeded(provider: ProviderId): void {
  const [first] = PROVIDER_PRESETS[provider].models
  if (first && !activeModel().hasKey) selectModel(provider, first)
}

export type Status = 'keyless' | 'ok' | 'bad' | 'saved' | 'held' | 'off'

export const STATUS_TEXTS: Readonly<Record<Status, Text>> = {
  keyless: 'settings.models.noKeyNeeded',
  ok: 'settings.verified',
  bad: 'settings.verifyFailed',
  saved: 'settings.keyStored',
  held: { en: 'Key kept until you quit', ar: 'المفتاح محفوظ حتى الإغلاق' },
  off: 'settings.providers.state.off',
}

export function statusOf(
  { preset, check, entry }: Pick<Provider, 'preset' | 'check' | 'entry'>,
  keysLast: boolean,
): Status {
  if (preset.keyless) return 'keyless'
  if (check) return check.ok ? 'ok' : 'bad'
  if (!entry.apiKey?.trim()) return 'off'
  return keysLast ? 'saved' : 'held'
}

/** Whether a key outlives the program. Without a key store of the system, the program holds it in its memory alone. */
export function useKeysLast(): boolean {
  const { data } = useLoad(() => ask('secStatus'), [])
  return data?.safeStorage?.available !== false
}

export const KEYS_ARE_FORGOTTEN = {
  en: 'This system offers no key store. Keys that you enter now are forgotten when VAVEDI closes.',
  ar: 'لا يوفر هذا النظام مخزن مفاتيح. تُنسى المفاتيح التي تدخلها الآن عند إغلاق zurar.',
}

/** Whether anything was set for any provider. */
export const isAnyConfigured = (providers: Partial<Record<ProviderId, ProviderEntry | null>>): boolean =>
  Object.values(providers).some((entry) => entry?.apiKey?.trim() || entry?.baseUrl?.trim())
