/*
 * Lists the tools of one server, each with its marks, a switch and, where an approval is
 * remembered, a button to forget it. The rows keep no state of their own: what they show comes
 * from the inspected tool and from the decisions shared by all rows. A change goes over the
 * bridge, and the decisions are then read again, which is what moves the switch or removes a mark.
 */
import { Flag, RotateCcw } from 'lucide-react'
import { visibleText } from '../../../../../shared/base/visibleText.ts'
import type { McpDecisions, McpInspectedTool } from '../../../../../shared/mcp.ts'
import { HIGH_RISK_CODES, suspiciousLabel } from '../../../../../shared/mcpScan.ts'
import type { Loaded } from '../../../../hooks/useLoad.ts'
import { useNumerals, useT } from '../../../../hooks/useT.ts'
import { useAppStore } from '../../../../store/appStore.ts'
import { bridgeCallOr } from '../../../../store/bridge.ts'
import { IconButton } from '../../../ui/Button.tsx'
import { classes } from '../../../ui/classes.ts'
import { Stamp } from '../../../ui/marks.tsx'
import { Switch } from '../../../ui/Switch.tsx'
import { ItemList } from '../../kit/ItemList.tsx'
import { UNAVAILABLE } from '../texts.ts'

interface ToolListProps {
  serverId: string
  /** Known before the tools themselves are. */
  count: number
  /**
   * Once loaded, the length of this list replaces the count in the heading, even when it is 0.
   */
  tools: Loaded<readonly McpInspectedTool[]>
  decisions: Loaded<McpDecisions>
}

/** What a server can do, and what of it the agent may use. */
export function ToolList({ serverId, count, tools, decisions }: ToolListProps) {
  const t = useT()
  const digits = useNumerals()
  return (
    <section aria-label={t('mcp.toolsList')}>
      <h4>
        {t('mcp.toolsList')} · {digits(tools.data?.length ?? count)}
      </h4>
      <div className="mcp-scroll">
        <ItemList of={tools} empty="—">
          {(tool) => <ToolRow key={tool.name} {...{ serverId, tool, decisions }} />}
        </ItemList>
      </div>
      <p className="hint">{t('mcp.destructiveNote')}</p>
    </section>
  )
}

interface ToolRowProps extends Pick<ToolListProps, 'serverId' | 'decisions'> {
  tool: McpInspectedTool
}

/**
 * A tool can be held back in three separate ways: switched off, refused by a remembered approval,
 * or marked as denied in the inspected tool itself. Each has its own sign, so several may show at
 * once.
 */
function ToolRow({ serverId, tool, decisions }: ToolRowProps) {
  const t = useT()
  const notify = useAppStore((s) => s.notify)
  const { name, annotations, denied } = tool
  // The decisions win over the tool's own flag as soon as they are loaded. With disabledTools of {
  // one: ['wipe'] }, wipe is off on server one and every other tool there is on. A server without
  // an entry has nothing switched off. Until the decisions are there, a tool counts as on unless
  // its flag is exactly false.
  const off = decisions.data?.disabledTools[serverId]
  const isOn = decisions.data ? !off?.includes(name) : tool.enabled !== false
  // Approvals are kept for server and tool together, as in one::wipe, so tools of the same name on
  // two servers don't share one.
  const approval = decisions.data?.approvals[`${serverId}::${name}`]
  const description = visibleText(tool.description ?? '')

  // The switch is not moved ahead of the answer. The decisions are read again after a refusal too,
  // so it shows what is stored, not what was clicked.
  async function turn(on: boolean) {
    const missing = { ok: false, error: UNAVAILABLE.toolSwitch } as const
    const reply = await bridgeCallOr('mcpToolEnable', missing, serverId, name, on)
    if (!reply.ok) notify(reply.error || t('mcp.toolToggleFailed'))
    decisions.reload()
  }
  // Sends null in place of a verdict. The button and the stamp go when the decisions, read again,
  // no longer hold the approval.
  async function forget() {
    const missing = { ok: false, error: UNAVAILABLE.approvalReset } as const
    const reply = await bridgeCallOr('mcpApprovalSet', missing, serverId, name, null)
    if (!reply.ok) notify(reply.error || t('mcp.approvalResetFailed'))
    decisions.reload()
  }

  return (
    <li className={classes('mcp-tool', !isOn && 'is-off')}>
      <div>
        <code dir="ltr" title={annotations?.title || name}>
          {visibleText(name)}
        </code>
        <AnnotationStamps tool={tool} />
        <ScanFlag codes={tool.suspicious} />
        {approval === 'always' && (
          <Stamp tone="ok" title={t('mcp.approvalAlways')}>
            ALWAYS
          </Stamp>
        )}
        {approval === 'deny' && (
          <Stamp tone="bad" title={t('mcp.approvalDeny')}>
            DENIED
          </Stamp>
        )}
        {denied && (
          <Stamp tone="warn" title={t('mcp.toolDeniedTip')}>
            DENIED
          </Stamp>
        )}
      </div>
      <div className="item-end">
        {approval && (
          <IconButton
            aria-label={t('mcp.approvalReset')}
            title={t('mcp.approvalReset')}
            onClick={() => void forget()}
          >
            <RotateCcw size={13} aria-hidden />
          </IconButton>
        )}
        <Switch label={name} checked={isOn} onChange={(on) => void turn(on)} />
      </div>
      {description && (
        <p dir="auto" title={description}>
          {description}
        </p>
      )}
      {!isOn && <p className="hint">{t('mcp.toolHidden')}</p>}
      {denied && <p className="is-warn">{t('mcp.toolDeniedNote')}</p>}
    </li>
  )
}

/** What the server itself says of the tool. */
function AnnotationStamps({ tool: { destructive, annotations = {} } }: { tool: McpInspectedTool }) {
  // Destructive wins over the hint that the tool only reads, so the two stamps never stand
  // together. The other two hints are independent of it and of each other.
  const t = useT()
  return (
    <>
      {destructive ? (
        <Stamp tone="bad">DANGER</Stamp>
      ) : (
        annotations.readOnlyHint && (
          <Stamp tone="ok" title={t('mcp.ann.ro')}>
            RO
          </Stamp>
        )
      )}
      {annotations.idempotentHint && (
        <Stamp tone="acc" title={t('mcp.ann.idem')}>
          IDEM
        </Stamp>
      )}
      {annotations.openWorldHint && <Stamp title={t('mcp.ann.open')}>OPEN</Stamp>}
    </>
  )
}

/** How many signs of poisoning the scan has found in the description. */
function ScanFlag({ codes = [] }: { codes?: readonly string[] | undefined }) {
  const t = useT()
  const digits = useNumerals()
  if (codes.length === 0) return null
  // The tooltip has a heading and then one line for each code. A single high-risk code turns the
  // whole flag bad, while the number counts all of them: three codes with one of high risk give a
  // bad flag with 3.
  const tip = [t('mcp.scanner'), ...codes.map(suspiciousLabel)].join('\n')
  return (
    <Stamp tone={codes.some((code) => HIGH_RISK_CODES.has(code)) ? 'bad' : 'warn'} title={tip}>
      <Flag size={10} aria-hidden />
      {digits(codes.length)}
    </Stamp>
  )
}
