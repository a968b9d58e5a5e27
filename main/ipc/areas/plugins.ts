/*
 * Connects the page's plugin requests, and those about the skills and MCP servers of other coding
 * agents, with the modules that do the work. Most members are the module functions themselves, so
 * they receive the page's arguments unconverted. An install by address is given askWeb as its way
 * to the web, which keeps to https, a time limit and public addresses.
 */
import type { MCP } from '../../../shared/bridge/mcp.ts'
import type { PLUGINS } from '../../../shared/bridge/plugins.ts'
import type { SKILLS } from '../../../shared/bridge/skills.ts'
import type { PluginRequest } from '../../agent/plugins/download.ts'
import {
  installPluginFromFile,
  installPluginFromUrl,
  installStarter,
  revealPlugin,
  setPluginEnabled,
  uninstallPlugin,
} from '../../agent/plugins/install.ts'
import { listStarters } from '../../agent/plugins/starters.ts'
import { listPlugins } from '../../agent/plugins/store.ts'
import { detectRivalMcpServers } from '../../agent/skills/rivalServers.ts'
import { detectRivalSkills, importAllSkillsFrom } from '../../agent/skills/rivals.ts'
import { guardedFetch, httpHeaders } from '../../agent/web/guardedFetch.ts'
import type { Forwards } from '../forwards.ts'
import { textOf } from '../hub.ts'

/**
 * Three members that belong to the bridges for skills and MCP. Picking them lets this area answer
 * them without taking on the rest.
 */
type Rivals = Pick<typeof SKILLS, 'rivalsSkills' | 'rivalsSkillsImport'> & Pick<typeof MCP, 'rivalsMcp'>

/** What the user takes in from elsewhere: plugins, and what other coding agents have on this machine. */
export const plugins: Forwards<typeof PLUGINS & Rivals> = {
  pluginsList: listPlugins,
  pluginsStarters: listStarters,
  pluginsInstallFile: installPluginFromFile,
  // askWeb is a constant declared further down. That works because it is read only when the
  // handler runs, after the module has loaded; passing it while the object is built would throw.
  pluginsInstallUrl: (address) => installPluginFromUrl(address, askWeb),
  pluginsInstallStarter: installStarter,
  pluginsUninstall: uninstallPlugin,
  pluginsSetEnabled: setPluginEnabled,
  pluginsReveal: revealPlugin,
  rivalsSkills: detectRivalSkills,
  // Any scope other than 'global', a missing one too, means the workspace.
  rivalsSkillsImport: (workspace, source, scope) =>
    importAllSkillsFrom(textOf(workspace), textOf(source), scope === 'global' ? 'global' : 'workspace'),
  rivalsMcp: detectRivalMcpServers,
}

/** Never into this machine or its network, whatever access the agent has. */
const askWeb: PluginRequest = (address, signal) =>
  guardedFetch(
    address,
    { headers: httpHeaders('application/json') },
    { timeoutMs: 20_000, httpsOnly: true },
    { fullAccess: false, signal },
  )
