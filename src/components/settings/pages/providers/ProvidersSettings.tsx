import { KeyRound } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { PROVIDER_IDS, type ProviderId } from '../../../../../shared/models/providers.ts'
import { useT, useText } from '../../../../hooks/useT.ts'
import { useAppStore } from '../../../../store/appStore.ts'
import { Button } from '../../../ui/Button.tsx'
import { EmptyState } from '../../../ui/EmptyState.tsx'
import { SettingsSection } from '../../kit/SettingsSection.tsx'
import { ActiveModel } from './ActiveModel.tsx'
import { ModelConfig } from './ModelConfig.tsx'
import { ProviderCard } from './ProviderCard.tsx'
import { isAnyConfigured, KEYS_ARE_FORGOTTEN, useKeysLast } from './useProvider.ts'

/** Where the model is chosen and where its provider gets its key. Two sections show it, one of them the providers alone. */
export function ProvidersSettings({ providersOnly = false }: { providersOnly?: boolean }) {
  const t = useT()
  const text = useText()
  const keysLast = useKeysLast()
  const active = useAppStore((s) => s.settings.model.provider)
  const isConfigured = useAppStore((s) => isAnyConfigured(s.settings.providers))
  const [expanded, setExpanded] = useState<ProviderId | null>(active)
  const list = useRef<HTMLDivElement>(null)

  // Whoever comes for the providers alone wants the one in use, which may be far down. A newcomer begins at the top.
  useEffect(() => {
    if (!providersOnly || !isAnyConfigured(useAppStore.getState().settings.providers)) return
    list.current?.querySelector('[aria-expanded="true"]')?.scrollIntoView({ block: 'nearest' })
  }, [providersOnly])

  const askForKey = () => {
    // The card may be open already: what shows is that its first field has the focus.
    flushSync(() => setExpanded(active))
    list.current?.querySelector('input')?.focus()
  }
  return (
    <SettingsSection id={providersOnly ? 'providers' : 'models'}>
      {!providersOnly && (
        <>
          <ActiveModel />
          <ModelConfig />
        </>
      )}
      <div className="providers" ref={list}>
        <h3 className="set-card-tt">{t('settings.providers')}</h3>
        <p className="providers-about">{t('settings.about.keys')}</p>
        {!keysLast && <p className="provider-warning">{text(KEYS_ARE_FORGOTTEN)}</p>}
        {!isConfigured && (
          <EmptyState
            icon={<KeyRound size={20} aria-hidden />}
            title={t('settings.providers.empty.title')}
            sub={t('settings.providers.empty.hint')}
          >
            <Button variant="primary" onClick={askForKey}>
              {t('settings.providers.empty.cta')}
            </Button>
          </EmptyState>
        )}
        {PROVIDER_IDS.map((id) => (
          <ProviderCard
            key={id}
            id={id}
            expanded={id === expanded}
            keysLast={keysLast}
            onToggle={() => setExpanded(id === expanded ? null : id)}
          />
        ))}
      </div>
    </SettingsSection>
  )
}
