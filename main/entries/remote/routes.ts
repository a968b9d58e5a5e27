/*
 * Answers the JSON requests of a phone, each found in ROUTES under its method and path with a
 * space between. A handler takes the parsed body and gives a Reply, sent with status 200 unless it
 * names another. Approving and aborting act on the live runs that isForPhones lets through, and
 * call tellOfChange only after the run has been told.
 */
import { trimmedText } from '../../../shared/base/text.ts'
import type { ApprovalDecision } from '../../../shared/run/run.ts'
import { list } from '../../services/sessions/store.ts'
import { liveRuns } from '../runs/liveRuns.ts'
import { isForPhones } from './mirror.ts'
import { sendFromPhone } from './send.ts'
import { FOR_THE_DESK, phoneState } from './state.ts'
import { tellOfChange } from './stream.ts'

export interface Reply {
  status?: number
  body: object
}

type Body = Readonly<Record<string, unknown>>
type Route = (body: Body) => Reply | Promise<Reply>

/** What a paired phone may ask for. Page, pairing and event stream are answered by the server itself. */
export const ROUTES: ReadonlyMap<string, Route> = new Map<string, Route>([
  ['GET /api/state', () => ({ body: phoneState() })],
  ['GET /api/sessions', sessions],
  ['POST /api/send', sendFromPhone],
  ['POST /api/approve', approve],
  ['POST /api/abort', abort],
])

const MAX_SESSIONS = 30

/** By the phone's word for it. */
const ACTIONS: ReadonlyMap<unknown, ApprovalDecision['action']> = new Map([
  ['once', 'allow'],
  ['always', 'always'],
  ['deny', 'deny'],
])

/**
 * The cut sorts nothing, so it relies on list() giving the newest first.
 */
async function sessions(): Promise<Reply> {
  const newest = (await list()).slice(0, MAX_SESSIONS)
  return {
    body: { ok: true, sessions: newest.map(({ id, title, updatedAt }) => ({ id, title, updatedAt })) },
  }
}

/**
 * Both members come from the phone unchecked, so the decision is looked up in ACTIONS and the id
 * is trimmed before any run is touched.
 */
function approve({ requestId, decision }: Body): Reply {
  const action = ACTIONS.get(decision)
  if (!action) return refusal(400, 'decision must be once, always or deny')
  const id = trimmedText(requestId)
  if (!id) return refusal(400, 'requestId is required')
  const asks = liveRuns().find(
    (run) =>
      isForPhones(run) && run.cards.some((card) => card.requestId === id && !FOR_THE_DESK.has(card.kind)),
  )
  // A card that is gone, one kept for the desk and an answer the run does not take all end in the
  // same 409, as when 'once' is sent twice for one card.
  if (!asks?.answer({ requestId: id, action })) return refusal(409, 'approval request is no longer pending')
  tellOfChange()
  return { body: { ok: true, action: decision } }
}

/** Stops whatever a phone can see at work. */
function abort(): Reply {
  for (const run of liveRuns().filter(isForPhones)) run.stop()
  tellOfChange()
  return { body: { ok: true } }
}

const refusal = (status: number, error: string): Reply => ({ status, body: { ok: false, error } })
