import { APP_VERSION } from '../../../shared/base/version.ts'
import type { ApprovalRequestEvent } from '../../../shared/run/events.ts'
import { requestTitle } from '../../../shared/run/requestTitles.ts'
import { getSettings } from '../../services/settings/store.ts'
import { liveRuns } from '../runs/liveRuns.ts'
import { followed, isForPhones, type MirrorRow, usedSoFar } from './mirror.ts'
import type { PhoneCard, PhoneRow, PhoneState } from './phone/wire.ts'

const MAX_ROWS = 120
const MAX_TEXT = 1500
const MAX_PREVIEW = 600

/** What needs more than a yes or a no is answered at the desk. */
export const FOR_THE_DESK: ReadonlySet<string> = new Set(['question', 'mcp_elicitation'])

/** All that a phone shows, as it is now. */
export function phoneState(): PhoneState {
  const seen = followed()
  const { model, recentPaths } = getSettings()
  return {
    ok: true,
    app: 'VAVEDI Remote',
    version: APP_VERSION,
    workspace: seen?.run.workspace || recentPaths[0] || '',
    sessionTitle: seen?.run.title ?? '',
    running: seen !== undefined && liveRuns().includes(seen.run),
    pendingApproval: cardOnShow(),
    todos: seen?.todos ?? [],
    usage: usedSoFar(),
    messages: (seen?.rows ?? []).slice(-MAX_ROWS).map(phoneRow),
    model: model ? `${model.provider}/${model.model}` : '',
  }
}

let shownId = ''

/** The card on show stays until it is settled: whoever is reading it must not find another in its place. */
function cardOnShow(): PhoneCard | null {
  const waiting = liveRuns()
    .filter(isForPhones)
    .flatMap(({ cards }) => cards)
    .filter(({ kind }) => !FOR_THE_DESK.has(kind))
  const card = waiting.find(({ requestId }) => requestId === shownId) ?? waiting[0]
  shownId = card?.requestId ?? ''
  return card ? phoneCard(card) : null
}

export function phoneCard(card: ApprovalRequestEvent): PhoneCard {
  const { requestId, kind, detail } = card
  // The end of a command, or of what a server gets, counts as much as its beginning.
  const isWhole = kind === 'command' || kind === 'mcp' || detail.length <= MAX_PREVIEW
  return {
    requestId,
    title: card.title || 'Approval needed',
    titleArabic: requestTitle(card, true),
    kind,
    ...(detail && { preview: isWhole ? detail : `${detail.slice(0, MAX_PREVIEW)}…` }),
  }
}

export const phoneRow = ({ role, kind, text, thinking, toolName, ok, at }: MirrorRow): PhoneRow => ({
  role,
  kind: kind ?? '',
  text: (thinking ? `[thinking] ${text}` : text).slice(0, MAX_TEXT),
  at,
  ...(toolName && { toolName }),
  ...(ok === false && { failed: true }),
})
