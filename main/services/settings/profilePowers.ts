/*
 * Finds out what a profile would newly allow on this machine and puts that to the user.
 * `isProfileAgreed` fills the profile up with defaults and hands it with the stored settings to
 * `powersOf`, which compares fields, servers, provider addresses and tokens. An empty list means
 * consent without a question.
 */
import { isRecord } from '../../../shared/base/isRecord.ts'
import { visibleText } from '../../../shared/base/visibleText.ts'
import type { MCPServerConfig } from '../../../shared/mcp.ts'
import { readFields } from '../../../shared/settings/field.ts'
import { fields } from '../../../shared/settings/fields.ts'
import type { AppSettings } from '../../../shared/settings/settings.ts'
import { platform } from '../../platform/index.ts'
import { serverLines } from '../serverLines.ts'
import { addressOf, isTold, wayOf } from './fromProfile.ts'
import { readSettings } from './store.ts'
import { withDefaults } from './withDefaults.ts'

/**
 * Asks the user before a profile lets somebody do what these settings don't: it is a file, and files are passed around.
 * One that brings nothing of the kind, such as the user's own of this machine, needs no question.
 */
export async function isProfileAgreed(profile: unknown): Promise<boolean> {
  // A profile without a record of settings is judged as an empty one.
  const given = isRecord(profile) && isRecord(profile.settings) ? profile.settings : {}
  const powers = powersOf(withDefaults(given), readSettings())
  if (powers.length === 0) return true
  // Without a window nobody can be asked, so new powers are refused.
  if (!platform().window()) return false
  const answer = await platform().ask({
    title: 'Import profile',
    message: 'Import only a profile that you trust. This one changes what may happen on this machine:',
    detail: powers.map(visibleText).join('\n\n'),
    buttons: ['Cancel', 'Import'],
    defaultId: 0,
    cancelId: 0,
  })
  // Buttons count from 0, so 1 is Import.
  return answer === 1
}

/** What the first settings allow and the others don't, a paragraph each. */
export function powersOf(given: AppSettings, here: AppSettings): string[] {
  const [wanted, own] = [readFields(fields, given), readFields(fields, here)]
  const changes = Object.entries(SAID)
    .map(([name, say]) => ({ name: name as keyof typeof SAID, say }))
    .filter(({ name }) => wanted[name] !== own[name] && !HARMLESS.has(wanted[name]))
    .map(({ name, say }) => say(String(wanted[name])))
  // Servers are compared by what they start or call, not by id. One that is disabled here is not
  // known, so a profile that enables it is asked about.
  const known = new Set(here.mcpServers.filter(({ enabled }) => enabled).map(wayOf))
  const servers = given.mcpServers.filter((server) => server.enabled && !known.has(wayOf(server)))
  const addresses = Object.entries(given.providers).flatMap(([id, entry]) => {
    const address = addressOf(id, { ...entry })
    // A provider that is absent here spreads to an empty record and is compared by the address it
    // has without a `baseUrl`.
    const own = addressOf(id, { ...here.providers[id as keyof typeof here.providers] })
    return address === own ? [] : [`Conversations with ${id} go to ${address}`]
  })
  // A masked or empty token opens no door, as the import then keeps the token of this machine.
  const doors = (['apiServer', 'remote'] as const).filter(
    (door) => given[door]?.enabled && isTold(given[door]?.token) && given[door]?.token !== here[door]?.token,
  )
  return [
    ...servers.map((server: MCPServerConfig) => `Every run starts or reaches:\n${serverLines(server)}`),
    ...changes,
    ...addresses,
    ...doors.map((door) => `Whoever knows the token in the profile reaches the agent (${door})`),
  ]
}

/**
 * Shared by all fields of `SAID`: a change to one of these values is not told. A value that is new
 * to a field is told until it is added here.
 */
const HARMLESS: ReadonlySet<unknown> = new Set(['', false, 'default', 'plan', 'on'])

/**
 * A field without an entry here is never asked about. `satisfies` refuses names that `fields`
 * lacks.
 */
const SAID = {
  permissionMode: (mode) => `The agent works without asking (${mode})`,
  allowDangerousCommands: () => 'The agent may run dangerous commands',
  terminalGuard: (state) => `The guard of the terminal holds nothing back (${state})`,
  verifyCommand: (command) => `After changes this runs:\n${command}`,
  customCommand: (command) => `The preview runs:\n${command}`,
} satisfies { [Field in keyof typeof fields]?: (value: string) => string }
