import type { PluginInfo, StarterInfo } from '../learned/plugins.ts'
import { request } from './member.ts'

export const PLUGINS = {
  pluginsList: request<() => PluginInfo[]>('plm:plugins:list'),
  pluginsStarters: request<() => StarterInfo[]>('plm:plugins:starters'),
  pluginsInstallFile: request<(path: string) => PluginInfo>('plm:plugins:installFile'),
  pluginsInstallUrl: request<(url: string) => PluginInfo>('plm:plugins:installUrl'),
  pluginsInstallStarter: request<(id: string) => PluginInfo>('plm:plugins:installStarter'),
  pluginsUninstall: request<(id: string) => true>('plm:plugins:uninstall'),
  pluginsSetEnabled: request<(id: string, enabled: boolean) => PluginInfo>('plm:plugins:setEnabled'),
  pluginsReveal: request<(id: string) => boolean>('plm:plugins:reveal'),
}
