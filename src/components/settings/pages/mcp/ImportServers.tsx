/*
 * Finds the MCP servers that other coding agents have set up and lets the user copy them into the
 * settings one at a time. useOtherAgents runs the scan and keeps its result; ImportServers draws
 * that state and saves a server on a click. The hook is called by the parent and handed in, so the
 * result outlives a list that is closed.
 */
import { Check } from 'lucide-react'
import { useState } from 'react'
import type { RivalMcpGroup } from '../../../../../shared/learned/rivals.ts'
import type { MCPServerConfig } from '../../../../../shared/mcp.ts'
import { useActions } from '../../../../hooks/useActions.ts'
import { useNumerals, useT } from '../../../../hooks/useT.ts'
import { isolated } from '../../../../i18n/translator.ts'
import { errorTextOf } from '../../../../lib/errors.ts'
import { useAppStore } from '../../../../store/appStore.ts'
import { ask } from '../../../../store/bridge.ts'
import { saveMcpServer } from '../../../../store/settings/mcpServers.ts'
import { LoadFailure } from '../../../pages/kit/ItemList.tsx'
import { Button } from '../../../ui/Button.tsx'
import { Stamp } from '../../../ui/marks.tsx'
import { Spinner } from '../../../ui/Spinner.tsx'
import { SettingNote } from '../../../ui/settings.tsx'

interface OtherAgents {
  /** Null until they are known. */
  groups: readonly RivalMcpGroup[] | null
  isScanning: boolean
  /**
   * Set by a failed scan; groups is still null then, so scan can be called again.
   */
  error: string | null
  /** Reads the files of the other agents, unless that was done already. */
  scan(): void
}

/** The MCP servers of other coding agents on this machine, looked for once a visit. */
export function useOtherAgents(): OtherAgents {
  const [groups, setGroups] = useState<OtherAgents['groups']>(null)
  const [isScanning, setScanning] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const scan = async () => {
    // An empty list is truthy, so a scan that found nothing counts as done too. After a failure
    // groups is null and the scan does run again.
    if (groups || isScanning) return
    setScanning(true)
    // Takes the old failure away, so that a retry shows the spinner instead of the message.
    setError(null)
    try {
      const found = await ask('rivalsMcp')
      // An answer that is no array counts as nothing found; null kept here would leave the spinner
      // turning for good.
      setGroups(Array.isArray(found) ? found : [])
    } catch (failure) {
      setError(errorTextOf(failure) || String(failure))
    }
    // Reached after success and failure alike, because the catch above lets nothing through.
    setScanning(false)
  }
  return { groups, isScanning, error, scan: () => void scan() }
}

/** The servers found there. One that is taken over lands switched off. */
export function ImportServers({ of, onAdded }: { of: OtherAgents; onAdded: () => void }) {
  const t = useT()
  const digits = useNumerals()
  const { busy, run } = useActions()
  // The stored settings decide what counts as added: once a server with the same id is among them,
  // the stamp takes the place of the button.
  const configured = useAppStore((s) => s.settings.mcpServers)
  const { groups, error, scan } = of
  // The error has to be tested first, since groups is null after a failed scan as well and would
  // show the spinner.
  if (error !== null) return <LoadFailure error={error} onRefresh={scan} />
  if (!groups)
    return (
      <SettingNote>
        <Spinner /> {t('settings.mcp.rivalScan')}
      </SettingNote>
    )
  if (groups.length === 0) return <SettingNote>{t('settings.mcp.rivalNone')}</SettingNote>

  const add = (server: MCPServerConfig, src: string) => {
    const done = t('settings.mcp.rivalAdded', null, { name: isolated(server.name), src })
    // The server's id marks the running action: the button with that id shows the spinner, and all
    // add buttons are disabled until it ends.
    void run(
      server.id,
      async () => {
        // The flag stands after the spread and so overrides an enabled: true from the other agent.
        // A save that throws skips onAdded.
        await saveMcpServer({ ...server, enabled: false })
        onAdded()
      },
      done,
    )
  }
  return groups.map(({ source, servers }) => (
    <section key={source} className="rivals">
      <h4>
        {source} <small>{digits(servers.length)}</small>
      </h4>
      <ul>
        {servers.map((server) => (
          <li key={server.id}>
            <bdi>{server.name}</bdi>
            <Stamp dir="ltr">{server.transport ?? 'stdio'}</Stamp>
            {configured.some(({ id }) => id === server.id) ? (
              <Stamp tone="ok">
                <Check size={12} aria-hidden />
                {t('settings.mcp.rivalAddedShort')}
              </Stamp>
            ) : (
              <Button
                aria-label={`${t('settings.mcp.rivalAdd')}: ${server.name}`}
                disabled={busy !== null}
                onClick={() => add(server, source)}
              >
                {busy === server.id && <Spinner />}
                {t('settings.mcp.rivalAdd')}
              </Button>
            )}
            <code dir="ltr">
              {server.command ? [server.command, ...(server.args ?? [])].join(' ') : server.url}
            </code>
          </li>
        ))}
      </ul>
    </section>
  ))
}
