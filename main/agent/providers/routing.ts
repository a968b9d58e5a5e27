import { isProviderId, type ModelConfig, type ProviderId, ROUTED_MODELS } from '../../../shared/providers.ts'
import { type AppSettings, type ModelRef, normalizeAllowModelFailover } from '../../../shared/settings.ts'

/*
 * Who answers. The model that the user chose is never replaced behind their back: another one steps in only where a
 * role names it, or where the user has keys for several providers and allowed it.
 */

export type ModelFamily =
  | 'claude'
  | 'gpt'
  | 'glm'
  | 'deepseek'
  | 'gemini'
  | 'grok'
  | 'local'
  | 'open'
  | 'mistral'
  | 'custom'
  | 'openrouter'
  | 'unknown'

/** The steps of a run that can have a model of their own. */
export type ModelRole = 'plan' | 'search' | 'edit' | 'verify' | 'context'

export interface Credentials {
  apiKey?: string
  baseUrl?: string
}

/** Who answers in a role. Without credentials of its own it is called with those of the session. */
export interface RoleResolution extends Credentials {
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
  return normalizeAllowModelFailover(settings.agent.allowModelFailover)
}

/** The providers with a key, in the order in which the user added them. */
export function configuredProviders(settings: Settings): ProviderId[] {
  return Object.keys(settings.providers)
    .filter(isProviderId)
    .filter((provider) => refCreds(settings, { provider }).apiKey)
}

export function refCreds(settings: Settings, { provider }: Pick<ModelRef, 'provider'>): Credentials {
  const entry = settings.providers[provider]
  const [apiKey, baseUrl] = [trimmed(entry?.apiKey), trimmed(entry?.baseUrl)]
  return { ...(apiKey && { apiKey }), ...(baseUrl && { baseUrl }) }
}

/** One model of each configured provider; none unless the user has several and allowed other models to step in. */
function alternates(settings: Settings): ModelRef[] {
  const providers = configuredProviders(settings)
  if (providers.length < 2 || !isFailoverEnabled(settings)) return []
  return providers.flatMap((provider) => {
    const model = ROUTED_MODELS[provider] ?? trimmed(settings.providers[provider]?.lastModels?.[0])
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

function trimmed(value: unknown): string {
  return typeof value === 'string' ? value.trim() : ''
}

const PROVIDER_FAMILY: Readonly<Record<ProviderId, ModelFamily>> = {
  anthropic: 'claude',
  openai: 'gpt',
  zai: 'glm',
  deepseek: 'deepseek',
  gemini: 'gemini',
  xai: 'grok',
  ollama: 'local',
  moonshot: 'open',
  qwen: 'open',
  mistral: 'mistral',
  custom: 'custom',
  openrouter: 'openrouter',
}

const FAMILY_WORDS: readonly (readonly [RegExp, ModelFamily])[] = [
  [/claude/, 'claude'],
  [/\bgpt|o[134](-|$)|codex/, 'gpt'],
  [/glm|zhipu|z\.ai/, 'glm'],
  [/deepseek/, 'deepseek'],
  [/gemini/, 'gemini'],
  [/grok/, 'grok'],
  [/qwen|kimi|moonshot|minimax|llama|mixtral/, 'open'],
]

/** A provider's family; one that serves the models of many makers has the family of the model, if that is known. */
function familyOf(provider: ProviderId, model = ''): ModelFamily {
  const own = isProviderId(provider) ? PROVIDER_FAMILY[provider] : 'unknown'
  if (!['openrouter', 'open', 'unknown'].includes(own)) return own
  const id = model.toLowerCase()
  return FAMILY_WORDS.find(([words]) => words.test(id))?.[1] ?? own
}

const ADDENDA: Readonly<Partial<Record<ModelFamily, string>>> = {
  glm: '[profile: GLM] When calling tools, emit STRICT JSON arguments — no comments, no trailing commas. Prefer edit_file/multi_edit with old_string copied VERBATIM from read_file output.',
  deepseek:
    '[profile: DeepSeek] Keep tool-call JSON exact. Large refactorings: use multi_edit to batch changes into one atomic call.',
  local:
    '[profile: local models] You MUST wrap tool calls exactly as instructed; if native calls fail, use the ```varova-tool fenced protocol.',
  open: '[profile: open models] Strict JSON in tool arguments; copy old_string verbatim.',
}

/** What the system prompt says to a model's family alone; empty for most. */
export function profileFor({ provider, model }: ModelConfig): { promptAddendum: string } {
  return { promptAddendum: ADDENDA[familyOf(provider, model)] ?? '' }
}
