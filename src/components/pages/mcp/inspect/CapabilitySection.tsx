/*
 * Shows what one server offers and lets the user open it. Two loads run side by side, one for the
 * tools and one for the resources and prompts, and both run again when the server has been checked
 * anew. The tools go on to the tool list together with the decisions, while a click on a resource
 * or prompt puts it into state, which opens a view of it that asks the server for its content.
 * Closing sets that state back to null.
 */
import { MessageSquareText, X } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { visibleText } from '../../../../../shared/base/visibleText.ts'
import type { McpDecisions, McpPromptInfo, McpResourceContent } from '../../../../../shared/mcp.ts'
import { type Loaded, useLoad } from '../../../../hooks/useLoad.ts'
import { useNumerals, useT } from '../../../../hooks/useT.ts'
import { ask, bridgeCallOr } from '../../../../store/bridge.ts'
import { IconButton } from '../../../ui/Button.tsx'
import { Spinner } from '../../../ui/Spinner.tsx'
import { LoadFailure } from '../../kit/ItemList.tsx'
import type { ServerFacts, ServerSources } from '../card.ts'
import { UNAVAILABLE } from '../texts.ts'
import { PromptDialog } from './PromptDialog.tsx'
import { ToolList } from './ToolList.tsx'

/**
 * The held-back flag is left out because nothing here reads it; the facts carry the outcome in
 * isQuarantined.
 */
interface CapabilitySectionProps extends Omit<ServerSources, 'isHeldBack'> {
  facts: ServerFacts
  decisions: Loaded<McpDecisions>
}

/** What a server offers: its tools, resources and prompts, and what it has last complained of. */
export function CapabilitySection({ server, status, health, facts, decisions }: CapabilitySectionProps) {
  const t = useT()
  // A server whose settings name no transport counts as stdio, so it gets the stderr section at
  // the bottom.
  const { id, toolAllow, toolDeny, transport = 'stdio' } = server
  const [uri, setUri] = useState<string | null>(null)
  const [prompt, setPrompt] = useState<McpPromptInfo | null>(null)
  // Asked again after each connection; which tools are denied is found while they are listed.
  const tools = useLoad(async () => {
    // A bridge without this call gives a reply of the same shape as a refusal, so one check covers
    // both. Throwing hands the reason to useLoad, whose error the list can then show.
    const missing = { ok: false, error: UNAVAILABLE.inspector } as const
    const reply = await bridgeCallOr('mcpToolsExtended', missing, id)
    if (!reply.ok) throw new Error(reply.error)
    return reply.tools ?? []
  }, [id, status?.lastCheckedAt, toolAllow?.join(), toolDeny?.join()])
  // Both are asked for at once and succeed or fail together: if one call rejects, neither list is
  // set and one failure stands for both. The allow and deny lists are no dependency here, as they
  // concern tools only.
  const offers = useLoad(async () => {
    const [resources, prompts] = await Promise.all([ask('mcpResources', id), ask('mcpPrompts', id)])
    return { resources, prompts }
  }, [id, status?.lastCheckedAt])

  // The keys on the resource view and the prompt dialog matter: choosing another one mounts a new
  // component, so no content, typed values or answer of the former one carries over.
  return (
    <div className="mcp-inspect">
      <ToolList serverId={id} count={facts.tools ?? 0} tools={tools} decisions={decisions} />
      {offers.error !== null && <LoadFailure error={offers.error} onRefresh={offers.reload} />}
      {offers.data ? (
        <div className="mcp-offers">
          <Offers title={t('mcp.resources')} count={offers.data.resources.length}>
            {offers.data.resources.map(({ uri, name, description }) => (
              <Offer
                key={uri}
                name={name || uri}
                tip={uri}
                description={description}
                onOpen={() => setUri(uri)}
              />
            ))}
          </Offers>
          <Offers title={t('mcp.prompts')} count={offers.data.prompts.length}>
            {offers.data.prompts.map((one) => (
              <Offer
                key={one.name}
                icon={<MessageSquareText size={13} aria-hidden />}
                name={one.name}
                tip={one.description || one.name}
                description={one.description}
                onOpen={() => setPrompt(one)}
              />
            ))}
          </Offers>
        </div>
      ) : (
        offers.loading && <Spinner />
      )}
      {uri !== null && <ResourceView key={uri} serverId={id} uri={uri} onClose={() => setUri(null)} />}
      {transport === 'stdio' && (
        <section>
          <h4>{t('mcp.stderr')}</h4>
          <pre dir="ltr">{health?.stderrTail?.trim() || t('mcp.stderrEmpty')}</pre>
        </section>
      )}
      {prompt && (
        <PromptDialog key={prompt.name} server={server} prompt={prompt} onClose={() => setPrompt(null)} />
      )}
    </div>
  )
}

/**
 * The count comes apart from the children because it decides what is drawn: at 0 a dash takes the
 * place of the list.
 */
function Offers({ title, count, children }: { title: string; count: number; children: ReactNode }) {
  const digits = useNumerals()
  return (
    <section aria-label={title}>
      <h4>
        {title} · {digits(count)}
      </h4>
      {count > 0 ? <ul className="mcp-scroll">{children}</ul> : <p className="hint">—</p>}
    </section>
  )
}

interface OfferProps {
  icon?: ReactNode
  name: string
  tip: string
  description: string | undefined
  onOpen: () => void
}

const Offer = ({ icon, name, tip, description, onOpen }: OfferProps) => (
  <li>
    <button type="button" className="mcp-offer" title={tip} onClick={onOpen}>
      <span>
        {icon}
        <bdi>{visibleText(name)}</bdi>
      </span>
      {description && <small dir="auto">{visibleText(description)}</small>}
    </button>
  </li>
)

/**
 * A failure is looked at first, so it hides content from an earlier read. With content, a blob
 * wins over text, and the note for an empty resource appears when there is neither.
 */
function ResourceView({ serverId, uri, onClose }: { serverId: string; uri: string; onClose: () => void }) {
  const t = useT()
  const { data, error, reload } = useLoad(() => ask('mcpReadResource', serverId, uri), [serverId, uri])
  return (
    <section className="mcp-resource" aria-label={uri}>
      <header>
        <code dir="ltr" title={uri}>
          {uri}
        </code>
        <IconButton aria-label={t('ws.cancel')} title={t('ws.cancel')} onClick={onClose}>
          <X size={13} aria-hidden />
        </IconButton>
      </header>
      {error !== null ? (
        <LoadFailure error={error} onRefresh={reload} />
      ) : data ? (
        <pre dir="auto">
          {data.blob ? `${t('mcp.binary')}${binaryFacts(data)}` : data.text || t('mcp.emptyResource')}
        </pre>
      ) : (
        <Spinner />
      )}
    </section>
  )
}

/** Its kind and size, as far as the encoded text tells. */
export function binaryFacts({ blob = '', mimeType }: Pick<McpResourceContent, 'blob' | 'mimeType'>): string {
  // Four base64 characters hold three bytes, so 4000 characters give 3,000. Padding is not
  // subtracted, so the number may be slightly high, hence the tilde. A single character gives
  // 0.75, which rounds to 1, and the lower bound keeps an absent blob from showing 0.
  const bytes = Math.max(1, Math.round((blob.length * 3) / 4))
  return `${mimeType ? ` · ${mimeType}` : ''} · ~${bytes.toLocaleString('en-US')} bytes`
}
