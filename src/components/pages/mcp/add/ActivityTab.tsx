/*
 * Shows the log of tool calls with the newest on top, and lets the user load it again or empty it.
 * The parent owns the log and passes it in with its reload, so a successful clearing shows up by
 * loading the log anew and not by changing rows here.
 */
import { RefreshCw } from 'lucide-react'
import type { McpCallLogEntry } from '../../../../../shared/mcp.ts'
import type { Loaded } from '../../../../hooks/useLoad.ts'
import { useNumerals, useT, useText } from '../../../../hooks/useT.ts'
import { formatClockTime } from '../../../../lib/format/timeOfDay.ts'
import { useAppStore } from '../../../../store/appStore.ts'
import { bridgeCall } from '../../../../store/bridge.ts'
import { Button, IconButton } from '../../../ui/Button.tsx'
import { Stamp } from '../../../ui/marks.tsx'
import { ItemList } from '../../kit/ItemList.tsx'
import { RELOAD } from './texts.ts'

/** What was called at the servers since the program started, also in vain. */
export function ActivityTab({ calls }: { calls: Loaded<readonly McpCallLogEntry[]> }) {
  const t = useT()
  const text = useText()
  const notify = useAppStore((s) => s.notify)
  // The place is taken before the order is turned round, so that it can serve as a stable key.
  // Three calls give rows 2, 1, 0; a fourth appended to the log gets 3, and the older rows keep
  // their keys. The result stays null without data, which the list can tell from an empty log.
  const newestFirst = calls.data?.map((call, place) => ({ ...call, place })).toReversed() ?? null

  // Any falsy answer counts as a failure: the log is not reloaded and a notice tells the user.
  async function clear() {
    if (await bridgeCall('mcpCallLogClear')) calls.reload()
    else notify(t('mcp.activity.clearFailed'))
  }
  return (
    <div className="mcp-tab">
      <div className="mcp-activity-head">
        <p className="hint">{t('mcp.activity.hint')}</p>
        <IconButton aria-label={text(RELOAD)} title={text(RELOAD)} onClick={calls.reload}>
          <RefreshCw size={14} className={calls.loading ? 'turning' : ''} aria-hidden />
        </IconButton>
        <Button variant="ghost" disabled={!calls.data?.length} onClick={() => void clear()}>
          {t('mcp.activity.clear')}
        </Button>
      </div>
      <ItemList of={{ ...calls, data: newestFirst }} empty={t('mcp.activity.empty')}>
        {(call) => <CallRow key={call.place} call={call} />}
      </ItemList>
    </div>
  )
}

/**
 * The server's id stands in for an empty name. The row shows the clock time, and the date is in
 * its tooltip.
 */
function CallRow({ call: { at, server, serverId, tool, ok, ms, error } }: { call: McpCallLogEntry }) {
  const digits = useNumerals()
  const language = useAppStore((s) => s.settings.language)
  return (
    <li className="mcp-call">
      <time title={new Date(at).toLocaleString(language)}>{digits(formatClockTime(at))}</time>
      <Stamp tone={ok ? 'ok' : 'bad'}>{ok ? 'OK' : 'FAIL'}</Stamp>
      <bdi>{server || serverId}</bdi>
      <code dir="ltr">{tool}</code>
      <span dir="ltr">{digits(ms)} ms</span>
      {error && (
        <span className="field-error" dir="auto" title={error}>
          {error}
        </span>
      )}
    </li>
  )
}
