import { AGENT } from './agent.ts'
import { FILES } from './files.ts'
import { FLOWS } from './flows.ts'
import { GIT } from './git.ts'
import { KNOWLEDGE } from './knowledge.ts'
import { MCP } from './mcp.ts'
import type { Push, Request } from './member.ts'
import { type CompletionParams, type CompletionReply, MODELS } from './models.ts'
import { PLUGINS } from './plugins.ts'
import { PREVIEW } from './preview.ts'
import type { PUSHES } from './pushes.ts'
import type { QUIET, QUIET_PUSHES } from './quiet.ts'
import { SCHEDULE } from './schedule.ts'
import { SECURITY } from './security.ts'
import { SERVERS } from './servers.ts'
import { SESSIONS } from './sessions.ts'
import { SETTINGS } from './settings.ts'
import { SKILLS } from './skills.ts'
import { TERMINAL } from './terminal.ts'
import { UPDATES } from './updates.ts'
import { USER_MODEL } from './userModel.ts'
import { WINDOW } from './window.ts'

export { PUSHES } from './pushes.ts'
export { QUIET, QUIET_PUSHES } from './quiet.ts'

/** What the page may ask: the members of the bridge, each with its channel. */
export const REQUESTS = {
  ...WINDOW,
  ...FILES,
  ...TERMINAL,
  ...GIT,
  ...SETTINGS,
  ...SESSIONS,
  ...AGENT,
  ...PREVIEW,
  ...MODELS,
  ...MCP,
  ...SKILLS,
  ...SCHEDULE,
  ...PLUGINS,
  ...KNOWLEDGE,
  ...SERVERS,
  ...UPDATES,
  ...SECURITY,
  ...USER_MODEL,
  ...FLOWS,
}

type Requests = typeof REQUESTS & typeof QUIET
type Pushes = typeof PUSHES & typeof QUIET_PUSHES

/** A call rejects with the error of its handler; the page matches the code in front of the text. */
type Ask<Member> =
  Member extends Request<infer Signature extends (...args: never[]) => unknown>
    ? (...args: Parameters<Signature>) => Promise<ReturnType<Signature>>
    : never

/** Gives back the function that ends the subscription. */
type Subscribe<Member> =
  Member extends Push<infer Value> ? (hear: (value: Value) => void) => () => void : never

/** The page's only way to the main half, at `window.varova`. */
export type Bridge = {
  readonly [Member in Exclude<keyof Requests, 'aiComplete'>]: Ask<Requests[Member]>
} & { readonly [Member in keyof Pushes]: Subscribe<Pushes[Member]> } & {
  readonly aiComplete: AiComplete
  /** Where a file lies that the user has dropped or chosen; empty for one that the page has made. */
  readonly filePath: (file: File) => Promise<string>
}

interface AiComplete {
  /** The answer itself; a failure rejects. */
  (prompt: string, options?: Partial<CompletionParams>): Promise<string>
  (params: CompletionParams): Promise<CompletionReply>
}
