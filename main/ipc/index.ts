/*
 * Joins the handlers of the areas with those handed in, looks up each one's channel by its member
 * name and registers it with the hub. Who may ask is settled here and not in the areas: members in
 * OPEN answer any sender, the rest only the application's own page. A foreign sender then gets the
 * record listed in REFUSALS, or a rejected call where none is listed.
 */
import { QUIET, REQUESTS } from '../../shared/bridge/index.ts'
import { UNLISTED } from '../../shared/bridge/unlisted.ts'
import { agent } from './areas/agent.ts'
import { browser } from './areas/browser.ts'
import { files } from './areas/files.ts'
import { git } from './areas/git.ts'
import { knowledge } from './areas/knowledge.ts'
import { learned } from './areas/learned.ts'
import { machine } from './areas/machine.ts'
import { mcp } from './areas/mcp.ts'
import { models } from './areas/models.ts'
import { plugins } from './areas/plugins.ts'
import { preview } from './areas/preview.ts'
import { privacy } from './areas/privacy.ts'
import { security } from './areas/security.ts'
import { sessions } from './areas/sessions.ts'
import { settings } from './areas/settings.ts'
import { skills } from './areas/skills.ts'
import { terminal } from './areas/terminal.ts'
import { updates } from './areas/updates.ts'
import type { Forwards } from './forwards.ts'
import { type Handler, handle, handleTrusted } from './hub.ts'

/**
 * From a member's name to its channel. Should two tables share a name, the one spread later wins.
 */
const CHANNELS = { ...REQUESTS, ...QUIET, ...UNLISTED }
type Member = keyof typeof CHANNELS
export type Handlers = Forwards<typeof CHANNELS>

/** They tell of the program itself and take no path, so any sender may ask. */
const OPEN = new Set<Member>([
  'win',
  'openExternal',
  'log',
  'feedbackPath',
  'feedbackMarkdown',
  'appMetrics',
  'metricsHonesty',
  'homeDir',
  'modelInfo',
  'pluginsList',
  'pluginsStarters',
  'updateStatus',
  'updateFeedUrl',
  'updateCheck',
])

/**
 * The same code that handleTrusted throws, so a refusal reads alike in a record and in a rejected
 * call.
 */
const REFUSED = { ok: false, error: 'UNTRUSTED_SENDER' }

/** Their callers read every outcome from a record, so a foreign sender gets one too. */
const REFUSALS: { [M in Member]?: object } = {
  cmdRun: { ...REFUSED, code: null, stdout: '', stderr: '', cmd: '', cwd: '', ms: 0 },
  termAllowOnce: { ...REFUSED, armed: false },
  secStatus: REFUSED,
  secAuditRecent: REFUSED,
  secAuditClear: REFUSED,
  secClearSessions: REFUSED,
  secClearMemory: REFUSED,
  secClearMcpApprovals: REFUSED,
  secClearApprovals: REFUSED,
  secExportData: REFUSED,
}

/** Answers the channels of the bridge from now on. What stands above the hub hands in its own handlers. */
export function registerIpc(handed: Handlers): void {
  // A later spread wins, so a handler in `handed` replaces an area's handler of the same name.
  const handlers: { readonly [M in Member]?: Handler } = {
    ...files,
    ...settings,
    ...models,
    ...agent,
    ...security,
    ...git,
    ...sessions,
    ...terminal,
    ...knowledge,
    ...learned,
    ...skills,
    ...plugins,
    ...machine,
    ...mcp,
    ...browser,
    ...preview,
    ...privacy,
    ...updates,
    ...handed,
  }
  for (const [name, handler] of Object.entries(handlers)) {
    const member = name as Member
    // For a foreign sender 'homeDir' still runs its handler, 'cmdRun' resolves to a record with
    // `ok: false`, and a member without a refusal passes undefined, which makes the hub throw.
    if (OPEN.has(member)) handle(CHANNELS[member], handler)
    else handleTrusted(CHANNELS[member], handler, REFUSALS[member])
  }
}
