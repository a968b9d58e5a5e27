import { useEffect, useRef, useState } from 'react'
import type { MCPServerConfig } from '../../../../../shared/mcp.ts'
import { useT } from '../../../../hooks/useT.ts'
import { errorTextOf } from '../../../../lib/errors.ts'
import { useAppStore } from '../../../../store/appStore.ts'
import { changeMcpServer } from '../../../../store/settings/mcpServers.ts'
import { changedLists, type ListTexts, listTexts } from './accessLists.ts'

/** So long after the last letter, the lists are stored. */
const PAUSE_MS = 700

/** Which tools of a server the agent may have. */
export function AccessLists({ server }: { server: MCPServerConfig }) {
  const t = useT()
  const { typed, type, leave } = useTypedLists(server)
  const shown = typed ?? listTexts(server)
  return (
    <div className="mcp-access">
      {(['allow', 'deny'] as const).map((name) => (
        <label key={name} title={t(`mcp.${name}Hint`)}>
          <span className="micro-label">{t(`mcp.${name}`)}</span>
          <input
            className="input"
            // Empty, it goes the way of the page, with its placeholder.
            dir={shown[name] ? 'ltr' : undefined}
            spellCheck={false}
            autoComplete="off"
            placeholder={t(`mcp.${name}Placeholder`)}
            value={shown[name]}
            onChange={({ target }) => type({ ...shown, [name]: target.value })}
            onBlur={leave}
          />
        </label>
      ))}
    </div>
  )
}

/** What is typed is stored after a pause, and at the latest when the lists leave the page. */
function useTypedLists(server: MCPServerConfig) {
  const [typed, setTyped] = useState<ListTexts | null>(null)
  const pending = useRef<{ texts: ListTexts; timer: ReturnType<typeof setTimeout> } | null>(null)

  async function store(): Promise<void> {
    if (!pending.current) return
    const { texts, timer } = pending.current
    clearTimeout(timer)
    pending.current = null
    const stored = useAppStore.getState().settings.mcpServers.find(({ id }) => id === server.id)
    const lists = stored && changedLists(texts, stored)
    if (!lists) return
    await changeMcpServer(server.id, lists).catch((error) =>
      useAppStore.getState().notify(errorTextOf(error) || String(error)),
    )
  }
  const latest = useRef(store)
  useEffect(() => {
    latest.current = store
  })
  useEffect(() => () => void latest.current(), [])

  return {
    typed,
    type(texts: ListTexts) {
      setTyped(texts)
      if (pending.current) clearTimeout(pending.current.timer)
      pending.current = { texts, timer: setTimeout(() => void latest.current(), PAUSE_MS) }
    },
    /** The stored lists show again. Not before: whoever pauses after a comma goes on behind it. */
    async leave() {
      await store()
      if (!pending.current) setTyped(null)
    },
  }
}
