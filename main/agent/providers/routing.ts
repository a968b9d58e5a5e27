import { withoutMarks } from '../../../shared/models/access.ts'
import type { ProviderCredentials } from '../../../shared/models/info.ts'
import { chosenOf } from '../../../shared/models/offered.ts'
import { isProviderId, type ModelConfig, type ProviderId } from '../../../shared/models/providers.ts'
import { readField } from '../../../shared/settings/field.ts'
import { fields } from '../../../shared/settings/fields.ts'
import type { AppSettings, ModelRef } from '../../../shared/settings/settings.ts'
import { familyOf, type ModelFamily } from './models/families.ts'

/*
 * Who answers. The model that the user chose is never replaced behind their back: another one steps in only where a
 * role names it, or where the user has keys for several providers and allowed it.
 */

/** The steps of a run that can have a model of their own. */
export type ModelRole = 'plan' | 'search' | 'edit' | 'verify' | 'context'

/** Who answers in a role. Without credentials of its own it is called with those of the session. */
export interface RoleResolution extends ProviderCredentials {
  model: ModelConfig
  /** Begins with "explicit" where the user's settings name the model. */
  reason: string
  family: ModelFamily
}

type Settings = Readonly<AppSettings>

export function resolveRoleModel(role: ModelRole, settings: Settings, session: ModelConfig): RoleResolution {
  const ref = settings.agent.modelRoles?.[role]
  if (ref?.provider && ref.model) return routed(settings, ref, session, `explicit ${role} role`)
  return {
    model: session,
    reason: 'session model (no role override)',
    family: familyOf(session.provider, session.model),
  }
}

/** Who checks a worker's result: a model of another family if it can be, since that has other blind spots. */
export function pickVerifier(settings: Settings, worker: ModelConfig): RoleResolution {
  const explicit = resolveRoleModel('verify', settings, worker)
  if (explicit.model !== worker) return explicit
  const family = familyOf(worker.provider, worker.model)
  const other = alternates(settings).find((ref) => familyOf(ref.provider) !== family)
  if (!other)
    return {
      model: worker,
      reason: 'no opted-in cross-family provider — same-model verifier (degraded)',
      family,
    }
  const otherFamily = familyOf(other.provider)
  const reason = `independent cross-family verifier (${otherFamily} ≠ ${family})`
  return { ...routed(settings, other, worker, reason), family: otherFamily }
}

/** The models to try in turn: the user's own, then at most `cap` others, those of another family first. */
export function failoverChain(settings: Settings, session: ModelConfig, cap = 2): ModelRef[] {
  const family = familyOf(session.provider, session.model)
  const others = alternates(settings).filter((ref) => ref.provider !== session.provider)
  const isCross = (ref: ModelRef) => familyOf(ref.provider) !== family
  return [
    { provider: session.provider, model: session.model },
    ...[...others.filter(isCross), ...others.filter((ref) => !isCross(ref))].slice(0, cap),
  ]
}

export function isFailoverEnabled(settings: Settings): boolean {
  return readField(fields.allowModelFailover, settings)
}

/** The providers with a key, in the order in which the user added them. */
export function configuredProviders(settings: Settings): ProviderId[] {
  return Object.keys(settings.providers)
    .filter(isProviderId)
    .filter((provider) => refCreds(settings, { provider }).apiKey)
}

export const refCreds = (settings: Settings, { provider }: Pick<ModelRef, 'provider'>): ProviderCredentials =>
  credentialsIn(settings.providers[provider])

/** The key and the address that a record really holds: blank ones are none. */
export function credentialsIn(source: ProviderCredentials | undefined): ProviderCredentials {
  const [apiKey, baseUrl] = [withoutMarks(source?.apiKey), withoutMarks(source?.baseUrl)]
  return { ...(apiKey && { apiKey }), ...(baseUrl && { baseUrl }) }
}

/** One model of each configured provider; none unless the user has several and allowed other models to step in. */
function alternates(settings: Settings): ModelRef[] {
  const providers = configuredProviders(settings)
  if (providers.length < 2 || !isFailoverEnabled(settings)) return []
  return providers.flatMap((provider) => {
    const model = chosenOf(provider, settings.providers[provider]?.lastModels)
    return model ? [{ provider, model }] : []
  })
}

/** The model of a reference with the tuning that the user gave the session's. */
function routed(settings: Settings, ref: ModelRef, session: ModelConfig, reason: string): RoleResolution {
  const { temperature, maxTokens, reasoning } = session
  return {
    model: {
      provider: ref.provider,
      model: ref.model,
      ...(temperature !== undefined && { temperature }),
      ...(maxTokens !== undefined && { maxTokens }),
      ...(reasoning !== undefined && { reasoning }),
    },
    ...refCreds(settings, ref),
    reason,
    family: familyOf(ref.provider, ref.model),
  }
}
