import type { MCPServerConfig } from '../../shared/mcp.ts'

/**
 * What a server starts or reaches, for whoever is asked whether it may. Of variables only the names: their values are
 * often keys.
 */
export function serverLines({
  command = '',
  args = [],
  url,
  transport = 'stdio',
  cwd,
  env = {},
  headers = {},
}: MCPServerConfig): string {
  const called = command && transport === 'stdio' && [command, ...args].map(quoted).join(' ')
  const names = Object.keys({ ...env, ...headers })
  return [called, url, cwd && `in: ${cwd}`, names.length > 0 && `with: ${names.join(', ')}`]
    .filter(Boolean)
    .join('\n')
}

/** As a shell would want it, so that one argument with blanks does not look like several. */
const quoted = (word: string): string => (/^[^\s"'\\]+$/.test(word) ? word : JSON.stringify(word))
