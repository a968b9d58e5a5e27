import { visibleText } from '../../../shared/base/visibleText.ts'
import type { MCPServerConfig } from '../../../shared/mcp.ts'
import { platform } from '../../platform/index.ts'
import type { PluginManifest } from './manifest.ts'

/** Asks the user before a plugin may start programs on their machine. Nobody there to ask is a no. */
export async function isAgreed({ name, id, mcpServers }: PluginManifest): Promise<boolean> {
  if (!platform().window()) return false
  const answer = await platform().ask({
    title: 'Install plugin',
    message: `Install "${visibleText(name)}" (${id})? In every run it starts or reaches:`,
    detail: serverLines(mcpServers).map(visibleText).join('\n\n'),
    buttons: ['Cancel', 'Install'],
    defaultId: 0,
    cancelId: 0,
  })
  return answer === 1
}

/** What each server starts or reaches. Of variables only the names: their values are often keys. */
const serverLines = (servers: readonly MCPServerConfig[]): string[] =>
  servers.map(({ command = '', args = [], url, transport, cwd, env = {}, headers = {} }) => {
    const called = transport === 'stdio' && [command, ...args].map(quoted).join(' ')
    const names = Object.keys({ ...env, ...headers })
    return [called, url, cwd && `in: ${cwd}`, names.length > 0 && `with: ${names.join(', ')}`]
      .filter(Boolean)
      .join('\n')
  })

/** As a shell would want it, so that one argument with blanks does not look like several. */
const quoted = (word: string): string => (/^[^\s"'\\]+$/.test(word) ? word : JSON.stringify(word))
