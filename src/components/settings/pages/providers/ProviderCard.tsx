import { Check, ChevronDown, RefreshCw, ShieldCheck } from 'lucide-react'
import { useId } from 'react'
import type { ProviderId } from '../../../../../shared/models/providers.ts'
import { useT, useText } from '../../../../hooks/useT.ts'
import { useAppStore } from '../../../../store/appStore.ts'
import { Button } from '../../../ui/Button.tsx'
import { Stamp } from '../../../ui/marks.tsx'
import { Spinner } from '../../../ui/Spinner.tsx'
import { Switch } from '../../../ui/Switch.tsx'
import { AddressField } from './AddressField.tsx'
import { KeyField } from './KeyField.tsx'
import { ModelList } from './ModelList.tsx'
import { type Provider, STATUS_TEXTS, statusOf, useProvider } from './useProvider.ts'

interface ProviderCardProps {
  id: ProviderId
  expanded: boolean
  /** Keys outlive the program. */
  keysLast: boolean
  onToggle: () => void
}

export function ProviderCard({ id, expanded, keysLast, onToggle }: ProviderCardProps) {
  const t = useT()
  const text = useText()
  const provider = useProvider(id)
  const isActive = useAppStore((s) => s.settings.model.provider === id)
  const body = useId()
  const { preset, entry } = provider
  const status = statusOf(provider, keysLast)
  return (
    <section className="aurora-panel provider" data-expanded={expanded ? '' : undefined}>
      <button
        type="button"
        className="provider-head"
        aria-expanded={expanded}
        aria-controls={expanded ? body : undefined}
        onClick={onToggle}
      >
        <ChevronDown size={15} aria-hidden />
        <strong dir="auto">{preset.label}</strong>
        <Stamp>{preset.protocol === 'anthropic' ? 'Anthropic API' : 'OpenAI-compatible'}</Stamp>
        {preset.keyless && <Stamp tone="ok">{t('settings.models.keyless')}</Stamp>}
        {isActive && (
          <Stamp tone="acc">
            <Check size={11} aria-hidden />
            {t('settings.models.active')}
          </Stamp>
        )}
        <span className="provider-state">
          {entry.enabled === true && <Stamp tone="ok">{t('settings.providers.enabled')}</Stamp>}
          <i className="provider-dot" data-state={status} />
          {text(STATUS_TEXTS[status])}
        </span>
      </button>
      {expanded && (
        <div className="provider-body" id={body}>
          {preset.keyless ? (
            <p className="provider-note">
              <Stamp tone="ok">{t('settings.keyStored')}</Stamp>
              {t('settings.models.noKeyNeeded')}
            </p>
          ) : (
            <Connection provider={provider} />
          )}
          <ModelList id={id} provider={provider} />
        </div>
      )}
    </section>
  )
}

/** Key and address, and what can be tried with them. */
function Connection({ provider }: { provider: Provider }) {
  const t = useT()
  const { preset, entry, change, check, asking, canAsk, list, enabling, refused, enable } = provider
  const isEnabled = entry.enabled === true
  const enableLabel = t(isEnabled ? 'settings.providers.disableHint' : 'settings.providers.enableHint')
  return (
    <>
      <div className="provider-fields">
        <KeyField
          value={entry.apiKey ?? ''}
          onChange={(apiKey) => change({ apiKey })}
          isRefused={'apiKey' in refused}
        />
        <AddressField
          value={entry.baseUrl ?? ''}
          preset={preset.baseUrl}
          onChange={(baseUrl) => change({ baseUrl })}
          isRefused={'baseUrl' in refused}
        />
      </div>
      <div className="provider-actions">
        <Button variant="primary" disabled={asking !== null || !canAsk} onClick={() => void list('verify')}>
          {asking === 'verify' ? <Spinner /> : <ShieldCheck size={14} aria-hidden />}
          {t('settings.verify')}
        </Button>
        <Button disabled={asking !== null || !canAsk} onClick={() => void list('models')}>
          {asking === 'models' ? <Spinner /> : <RefreshCw size={14} aria-hidden />}
          {t('settings.models.loadModels')}
        </Button>
        <span role="status">
          {check?.ok && <Stamp tone="ok">{`${t('settings.verified')} (${check.count})`}</Stamp>}
          {check?.ok === false && (
            <Stamp tone="bad">
              <span dir="auto">{check.error}</span>
            </Stamp>
          )}
        </span>
      </div>
      <div className="provider-enable">
        <Switch checked={isEnabled} onChange={(on) => void enable(on)} label={enableLabel} />
        {enableLabel}
        {enabling && <Spinner />}
      </div>
      {entry.lastModelWarning && (
        <p className="provider-warning">
          ⚠ {t('settings.providers.warnModels')} <code dir="ltr">{entry.lastModelWarning}</code>
        </p>
      )}
    </>
  )
}
