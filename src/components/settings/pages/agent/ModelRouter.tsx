/*
 * Lets the user give each step of a run its own model, or leave it with the model of the session.
 * A map from role to provider and model holds only the exceptions, and a role without an entry
 * follows the session. The cards and the automatic choice of a verifier go through one function
 * that rewrites this map from the latest store state. Typing saves with a delay, and leaving the
 * model field flushes what is still waiting. The verifier's posture is a separate field below the
 * cards.
 */
import { Compass, type LucideIcon, PencilLine, Search, ShieldCheck, Shuffle, X } from 'lucide-react'
import { changeOf, readField } from '../../../../../shared/settings/field.ts'
import type { ModelRef } from '../../../../../shared/settings/settings.ts'
import { useField } from '../../../../hooks/useField.ts'
import { useT, useText } from '../../../../hooks/useT.ts'
import { useAppStore } from '../../../../store/appStore.ts'
import { Button, IconButton } from '../../../ui/Button.tsx'
import { SelectInput, TextInput } from '../../../ui/inputs.tsx'
import { Stamp } from '../../../ui/marks.tsx'
import { SettingNote } from '../../../ui/settings.tsx'
import { ChoiceRow, Row, SettingCard } from '../../kit/rows.tsx'
import { keepKeys } from '../../kit/usePending.ts'
import { rows } from './fields.ts'
import {
  autoPickVerifyProvider,
  canBeCalled,
  providerIdsOf,
  providerName,
  ROUTER_ROLES,
  type RouterRole,
} from './roles.ts'

/**
 * The Record type asks for an icon per role, so the lookup in the card needs no fallback.
 */
const ICONS: Record<RouterRole, LucideIcon> = {
  plan: Compass,
  search: Search,
  edit: PencilLine,
  verify: ShieldCheck,
}

const NO_KEY = { en: 'No API key', ar: 'لا مفتاح' }

/** Writes the whole map, as it is at this moment. A model's id is typed letter by letter. */
function setRole(role: RouterRole, ref: ModelRef | null) {
  // Read at the moment of the call, not passed in from a render. Two quick edits to different
  // roles would otherwise start from the same old map, and the second would undo the first.
  const { settings, updateSettingsSoon } = useAppStore.getState()
  // Takes the role out of a copy, leaving the stored map as it is.
  const { [role]: _, ...others } = readField(rows.modelRoles, settings)
  // With null the role stays out and follows the session again. A model id that has been emptied
  // is still a ref, so the entry survives while the user clears the field to type another.
  updateSettingsSoon(changeOf(rows.modelRoles, settings, ref ? { ...others, [role]: ref } : others))
}

/** Which model does which step of a run. */
export function ModelRouter() {
  const t = useT()
  const { provider, model } = useAppStore((s) => s.settings.model)
  // Needed for the note under the choice: 'fail-closed' has its own description, and any other
  // value gets that of 'open'.
  const [posture] = useField(rows.verifierMode)
  const pickVerifier = () => {
    const { settings, notify } = useAppStore.getState()
    const picked = autoPickVerifyProvider(settings)
    // Without a suitable provider nothing is written and no notice appears, so an existing
    // verifier keeps its model.
    if (!picked) return
    setRole('verify', picked)
    notify(t('settings.agent.router.autoVerify.done'))
  }
  return (
    <SettingCard title="settings.agent.router.title.v1131">
      <Row k="settings.agent.router.session">
        {() => (
          <Stamp tone="acc" dir="ltr" title={`${provider} · ${model}`}>
            {providerName(provider)} · {model}
          </Stamp>
        )}
      </Row>
      <div className="roles">
        {ROUTER_ROLES.map((role) => (
          <RouterRoleCard key={role} role={role} session={{ provider, model }} />
        ))}
      </div>
      <Button className="roles-pick" onClick={pickVerifier}>
        <Shuffle size={14} aria-hidden />
        {t('settings.agent.router.autoVerify')}
      </Button>
      <ChoiceRow
        of={rows.verifierMode}
        k="settings.agent.router.posture"
        labels={{
          'fail-open': 'settings.agent.router.posture.open',
          'fail-closed': 'settings.agent.router.posture.closed',
        }}
      />
      <SettingNote>
        {t(`settings.agent.router.posture.${posture === 'fail-closed' ? 'closed' : 'open'}.desc`)}{' '}
        {t('settings.agent.router.explain')}
      </SettingNote>
    </SettingCard>
  )
}

/** One step, with the model that does it: that of the session, unless it has one of its own. */
function RouterRoleCard({ role, session }: { role: RouterRole; session: ModelRef }) {
  const t = useT()
  const text = useText()
  // Picks this role's entry out of the map by a computed key. `own` is undefined when the role
  // follows the session, and that decides which stamp and controls the card shows.
  const [{ [role]: own }] = useField(rows.modelRoles)
  // Serves both the key check and the provider list. In that list the current provider is put
  // first and a Set drops its duplicate, so the select has an option for its value even if
  // providerIdsOf doesn't return it.
  const providers = useAppStore((s) => s.settings.providers)
  const Icon = ICONS[role]
  const label = t(`settings.agent.router.role.${role}`)
  // Provider and model come as a pair from one source, never mixed. Choosing another provider in
  // the select keeps the model id as it was, so the user has to adapt it.
  const { provider, model } = own ?? session
  // Only a model of the role's own is checked. A card that follows the session counts as ready and
  // shows no missing key, even if the session's provider has none.
  const isReady = !own || canBeCalled(provider, providers)
  // Hides the button for using the active model, but only together with `own`. A role that merely
  // follows the session still offers it, because pressing it stores a fixed copy: with the session
  // on m1 the role gets m1, and when the session moves to m2 the role stays on m1 and the button
  // comes back.
  const isSession = provider === session.provider && model === session.model
  return (
    <section className="role" aria-label={label}>
      <header>
        <Icon size={14} aria-hidden />
        <h4>{label}</h4>
        {own && (
          <IconButton
            aria-label={`${t('settings.agent.router.clearRole')}: ${label}`}
            title={t('settings.agent.router.clearRole')}
            onClick={() => setRole(role, null)}
          >
            <X size={13} aria-hidden />
          </IconButton>
        )}
      </header>
      <p className="hint">{t(`settings.agent.router.role.${role}.hint`)}</p>
      <p className="role-model" title={`${provider} · ${model}`}>
        {own ? (
          <Stamp tone={isReady ? 'acc' : 'warn'} dir="ltr">
            {providerName(provider)} · {model}
          </Stamp>
        ) : (
          <Stamp>{t('settings.agent.router.sessionDefault')}</Stamp>
        )}
        {!isReady && <Stamp tone="warn">{text(NO_KEY)}</Stamp>}
      </p>
      {own && (
        <>
          <SelectInput
            aria-label={`${label} — ${t('settings.agent.router.providerPh')}`}
            value={provider}
            onChange={({ target }) =>
              setRole(role, { provider: target.value as ModelRef['provider'], model })
            }
          >
            {[...new Set([provider, ...providerIdsOf(providers)])].map((id) => (
              <option key={id} value={id}>
                {providerName(id)}
              </option>
            ))}
          </SelectInput>
          <TextInput
            className="mono"
            dir="ltr"
            spellCheck={false}
            aria-label={`${label} — ${t('settings.agent.router.modelPh')}`}
            placeholder={t('settings.agent.router.modelPh')}
            value={model}
            onChange={({ target }) => setRole(role, { provider, model: target.value })}
            onBlur={() => useAppStore.getState().flushSettings()}
            onKeyDown={keepKeys}
          />
        </>
      )}
      <footer>
        {own && (
          <Button
            variant="ghost"
            title={t('settings.agent.router.session.hint')}
            onClick={() => setRole(role, null)}
          >
            {t('settings.agent.router.useSession')}
          </Button>
        )}
        {!(own && isSession) && (
          <Button
            variant="ghost"
            title={t('settings.agent.router.useActive.hint')}
            onClick={() => setRole(role, session)}
          >
            {t('settings.agent.router.useActive')}
          </Button>
        )}
      </footer>
    </section>
  )
}
