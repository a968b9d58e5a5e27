import { request } from './member.ts'

export const PLUGINS = {
  pluginsList: request<() => unknown>('plm:plugins:list'),
  pluginsStarters: request<() => unknown>('plm:plugins:starters'),
  pluginsInstallFile: request<(path: string) => unknown>('plm:plugins:installFile'),
  pluginsInstallUrl: request<(url: string) => unknown>('plm:plugins:installUrl'),
  pluginsInstallStarter: request<(id: string) => unknown>('plm:plugins:installStarter'),
  pluginsUninstall: request<(id: string) => true>('plm:plugins:uninstall'),
  pluginsSetEnabled: request<(id: string, enabled: boolean) => unknown>('plm:plugins:setEnabled'),
  pluginsReveal: request<(id: string) => boolean>('plm:plugins:reveal'),
}
