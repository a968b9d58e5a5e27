import { visibleText } from '../../../shared/base/visibleText.ts'
import { platform } from '../../platform/index.ts'
import { serverLines } from '../../services/serverLines.ts'
import type { PluginManifest } from './manifest.ts'

/** Asks the user before a plugin may start programs on their machine. Nobody there to ask is a no. */
export async function isAgreed({ name, id, mcpServers }: PluginManifest): Promise<boolean> {
  if (!platform().window()) return false
  const answer = await platform().ask({
    title: 'Install plugin',
    message: `Install "${visibleText(name)}" (${id})? In every run it starts or reaches:`,
    detail: mcpServers.map(serverLines).map(visibleText).join('\n\n'),
    buttons: ['Cancel', 'Install'],
    defaultId: 0,
    cancelId: 0,
  })
  return answer === 1
}
