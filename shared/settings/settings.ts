/*
 * Describes the settings as the rest of the program passes them around, supplies the defaults and
 * reads one flag strictly. AppSettings ties the smaller types together; SettingsPatch is derived
 * from it, and the readers see it as Stored, with each member possibly missing. Required members
 * have their start value in DEFAULT_SETTINGS. Optional ones stay absent there, so the code that
 * reads them decides what absence means.
 */
import type { MCPServerConfig } from '../mcp.ts'
import type { ModelConfig, ProviderId } from '../models/providers.ts'
import { ALLOW_MODEL_FAILOVER_DEFAULT, type PermissionMode } from '../run/vocabulary.ts'

/**
 * Fresh settings carry this number as their schemaVersion, so raising it also changes what
 * DEFAULT_SETTINGS declares.
 */
export const CURRENT_SCHEMA_VERSION = 4

/** What the user has set for one provider. */
export interface ProviderEntry {
  /** A secret: encrypted at rest, masked towards the page. */
  apiKey?: string
  /**
   * Being optional, a member like this may be null in a patch: withChanges then drops it from the
   * entry, while undefined leaves the old value in place.
   */
  baseUrl?: string
  enabled?: boolean
  lastModels?: string[]
  models?: string[]
  fetchedAt?: number
  lastModelWarning?: string
  /**
   * Admits members that are not listed. The price is that a misspelt name still compiles, and its
   * value comes out as unknown.
   */
  [member: string]: unknown
}

export interface ModelRef {
  provider: ProviderId
  model: string
}

export interface AgentSettings {
  toolProfile?: string
  /**
   * The one required member here, so a typed default has to set it, while a stored file may still
   * lack it.
   */
  allowModelFailover: boolean
  /**
   * A role may be absent or undefined, so a lookup needs a check before its provider and model are
   * used.
   */
  modelRoles?: Record<string, ModelRef | undefined>
  maxTurns?: number
  maxRetries?: number
  taskBudgetUsd?: number
  parallelToolCalls?: boolean
  autoCompact?: boolean
  compactThreshold?: number
  promptCaching?: boolean
  continueAuto?: boolean
  maxContinueRounds?: number
  verificationBudget?: unknown
  effort?: string
  longRunMode?: boolean
  taintAware?: boolean
  selfCritique?: boolean
  runAndShow?: boolean
  allowDangerousCommands?: boolean
  networkAllowlist?: string[]
  isolation?: unknown
  autoVerify?: boolean
  verifierMode?: string
  verifyCommand?: string
  criticGate?: boolean
  mutationGate?: { enabled?: boolean; threshold?: number; maxMutations?: number }
  impactVerify?: boolean
  autoMemory?: boolean
  [member: string]: unknown
}

export interface ServerSettings {
  enabled?: boolean
  port?: number
  host?: string
  /** A secret: encrypted at rest, masked towards the page. */
  token?: string
  [member: string]: unknown
}

export interface UsageDay {
  date: string
  runs: number
  tokens: number
  costUsd: number
}

export interface UiSettings {
  zoom?: number
  density?: string
  compact?: boolean
  glassLevel?: string
  ambientGlow?: boolean
  specularEdges?: boolean
  chatWidth?: string
  reduceMotion?: boolean
  motionSpeed?: number
  sidebarWidth?: number
  [member: string]: unknown
}

export interface PreviewSettings {
  autoDetect?: boolean
  autoRefresh?: boolean
  console?: boolean
  customCommand?: string
  deviceFrame?: boolean
  zoom?: number
  [member: string]: unknown
}

/**
 * The user's settings. The file may hold anything, so whoever reads a member checks what it needs; members that
 * are not listed here pass through a read and a save unchanged.
 */
export interface AppSettings {
  schemaVersion: number
  language: string
  theme: string
  permissionMode: PermissionMode
  model: ModelConfig
  /**
   * A provider that was not set up has no entry. A patch for it starts from an empty one: {
   * openai: { enabled: true } } on {} gives an entry with just that member, and null in place of
   * the entry removes it.
   */
  providers: Partial<Record<ProviderId, ProviderEntry>>
  fontSize: number
  terminalFontSize: number
  /**
   * Tied to permissionMode when changed through its field: switching edits on in 'default' moves
   * the mode to 'autoEdit', switching them off in 'autoEdit' or 'fullAccess' moves it to
   * 'default', and 'plan' stays.
   */
  autoApproveEdits: boolean
  checkpointsEnabled: boolean
  onboardingDone: boolean
  /** The open workspace first. */
  recentPaths: string[]
  mcpServers: MCPServerConfig[]
  apiServer: ServerSettings
  usageLog: UsageDay[]
  /**
   * A patch replaces this object whole, so setting tabSize to 4 must bring wordWrap, minimap and
   * the other members along; the merge member by member is kept for the entries of providers.
   */
  editor: {
    wordWrap: string
    tabSize: number
    minimap: boolean
    fontSize: number
    indentGuides: boolean
    [member: string]: unknown
  }
  terminal: { shell: string; scrollback: number; [member: string]: unknown }
  logs: { level: string; [member: string]: unknown }
  voice: {
    asrProvider: string
    language: string
    autoSend: boolean
    deviceId: string
    asrModel?: string
    [member: string]: unknown
  }
  shortcuts: Record<string, string>
  embeddings: {
    enabled: boolean
    model: string
    batchSize: number
    provider?: string
    dims?: number
    timeoutMs?: number
    [member: string]: unknown
  }
  agent: AgentSettings
  modelRefreshedTo2026?: boolean
  remote?: ServerSettings
  updates?: { autoCheck?: boolean; feedUrl?: string; [member: string]: unknown }
  closeToTray?: boolean
  doneNotifications?: boolean
  memory?: string
  preview?: PreviewSettings
  ui?: UiSettings
  numerals?: string
  inlineSuggestions?: boolean
  terminalGuard?: string
  trustWorkspaceSkills?: string
  dnaEnabled?: boolean
  mcpAutoUse?: boolean
  lastSeenVersion?: string
  [member: string]: unknown
}

/**
 * One object shared by its importers. A spread copies just the top level, so pushing onto
 * recentPaths or writing into editor of such a copy would change the defaults themselves; build
 * new nested objects instead, as withPatch does.
 */
export const DEFAULT_SETTINGS: AppSettings = {
  schemaVersion: CURRENT_SCHEMA_VERSION,
  language: 'en',
  theme: 'obsidian',
  permissionMode: 'default',
  model: { provider: 'anthropic', model: 'claude-sonnet-5.5' },
  providers: {},
  fontSize: 13,
  terminalFontSize: 12,
  autoApproveEdits: false,
  checkpointsEnabled: true,
  onboardingDone: false,
  recentPaths: [],
  mcpServers: [],
  apiServer: {},
  usageLog: [],
  editor: { wordWrap: 'off', tabSize: 2, minimap: false, fontSize: 13, indentGuides: true },
  terminal: { shell: 'default', scrollback: 1000 },
  logs: { level: 'info' },
  voice: { asrProvider: 'auto', language: 'en-US', autoSend: false, deviceId: '' },
  shortcuts: {},
  embeddings: { enabled: false, model: 'text-embedding-3-small', batchSize: 64 },
  agent: { toolProfile: 'balanced', allowModelFailover: ALLOW_MODEL_FAILOVER_DEFAULT },
}

/** Only the boolean itself opts in. */
export function normalizeAllowModelFailover(value: unknown): boolean {
  // The text 'true' and the number 1 are not the boolean, so both end in the shared constant, the
  // same one that DEFAULT_SETTINGS stores under agent.
  return value === true ? true : ALLOW_MODEL_FAILOVER_DEFAULT
}
