/*
 * Lists a provider's models with a text filter and makes the one clicked the active model. The
 * names come from `providerModelList`, which gets the preset's models as a fallback. The filter is
 * local state, while the choice goes to the store through `selectModel` and comes back as
 * `active`, which marks the pressed button.
 */
import { Check } from 'lucide-react'
import { useState } from 'react'
import { routerIdKey } from '../../../../../shared/models/ids.ts'
import type { ProviderId } from '../../../../../shared/models/providers.ts'
import { useNumerals, useT } from '../../../../hooks/useT.ts'
import { formatDateTime } from '../../../../lib/format/dateTime.ts'
import { providerModelList } from '../../../../lib/providers.ts'
import { useAppStore } from '../../../../store/appStore.ts'
import { TextInput } from '../../../ui/inputs.tsx'
import { Stamp } from '../../../ui/marks.tsx'
import { type Provider, selectModel } from './useProvider.ts'

/** The models to choose from: those that the provider has listed, else those that we know of. */
export function ModelList({ id, provider }: { id: ProviderId; provider: Provider }) {
  const t = useT()
  const digits = useNumerals()
  const language = useAppStore((s) => s.settings.language)
  // Null while another provider is in use, so that a model offered by both is not marked here.
  const active = useAppStore((s) => (s.settings.model.provider === id ? s.settings.model.model : null))
  const [filter, setFilter] = useState('')
  // For the live mark, `entry` is tested with an empty fallback, since the preset's models would
  // otherwise count as an answer. A warning on the entry turns the mark off as well.
  const { preset, entry } = provider
  // Enabled without an answer, a provider gets the models that we know of as its list.
  const isLive = providerModelList(entry, []).length > 0 && !entry.lastModelWarning
  const wanted = filter.trim().toLowerCase()
  // Inside this callback `id` is a model's name and hides the provider's `id` from the props. An
  // empty filter keeps the full list, because every string includes the empty one; ' GPT ' is
  // searched as 'gpt'.
  const models = providerModelList(entry, preset.models).filter((id) => id.toLowerCase().includes(wanted))

  // The choice may have been made before the provider listed the model in a spelling of its own.
  const isActive = (model: string) => active !== null && routerIdKey(model) === routerIdKey(active)
  // Uses the provider's `id`, so choosing a model here also switches to this provider.
  const select = (model: string) => {
    selectModel(id, model)
    useAppStore.getState().notify(t('settings.saved'))
  }
  return (
    <div className="models">
      <div className="models-head">
        <TextInput
          dir="ltr"
          aria-label={t('settings.models.searchPh')}
          placeholder={t('settings.models.searchPh')}
          value={filter}
          onChange={(event) => setFilter(event.target.value)}
        />
        <Stamp tone={isLive ? 'ok' : 'default'}>
          {t(isLive ? 'settings.models.live' : 'settings.models.preset')}
        </Stamp>
      </div>
      {models.length === 0 && <p className="models-none">{t('settings.models.none')}</p>}
      <ul>
        {models.map((model) => (
          <li key={model}>
            <button
              type="button"
              dir="ltr"
              aria-pressed={isActive(model)}
              title={t('settings.models.selectHint')}
              onClick={() => select(model)}
            >
              <span>{model}</span>
              {isActive(model) && <Check size={13} aria-hidden />}
            </button>
          </li>
        ))}
      </ul>
      <p className="models-hint">
        {t('settings.models.selectHint')}
        {isLive && typeof entry.fetchedAt === 'number' && (
          <>
            {` · ${t('settings.models.fetched')} `}
            <time>{digits(formatDateTime(entry.fetchedAt, language))}</time>
          </>
        )}
      </p>
    </div>
  )
}
