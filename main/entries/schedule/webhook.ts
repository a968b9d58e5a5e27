/*
 * Runs an HTTP server on the loopback address through which a POST to /trigger/ plus a job id
 * starts that job. Starting it fills the shared server or error, stopping it empties both, and the
 * state and the URL are read from them. Each request gets its status and body from one function,
 * which decides before anything is written back.
 */
import type { IncomingMessage } from 'node:http'
import { messageOf } from '../../../shared/base/messageOf.ts'
import { logLine } from '../../services/log/log.ts'
import { type LocalServer, openServer } from '../../services/net/localServer.ts'
import { addressOf, sameToken } from '../../services/net/request.ts'
import { webhookToken } from './webhookToken.ts'

const PORT = 7681

let server: LocalServer | null = null
let error: string | null = null

/** Why a job was not started, or nothing when it was. */
export type Trigger = (jobId: string) => 'JOB_NOT_FOUND' | 'NOT_ACCEPTABLE' | null

/** Lets programs on this machine start jobs. Without the port the scheduler works, and says so. */
export async function startWebhookListener(trigger: Trigger, port = PORT): Promise<void> {
  const token = webhookToken()
  error = null
  try {
    server = await openServer(
      (request, response) => {
        // What is sent along is never read.
        request.resume()
        const { status, body = '' } = answer(request, token, trigger)
        response.writeHead(status).end(body)
      },
      { host: '127.0.0.1', port },
    )
  } catch (failure) {
    error = messageOf(failure)
    logLine('warn', 'varova-schedule', `webhook listener unavailable: ${error}`)
  }
}

export async function stopWebhookListener(): Promise<void> {
  const ending = server
  // Let go of before the wait, so that the state already says "not listening" while the close is
  // under way.
  server = null
  error = null
  await ending?.close()
}

export const webhookState = () => ({ listening: server !== null, port: server?.port ?? null, error })

export const webhookUrl = (): string => `http://127.0.0.1:${server?.port ?? PORT}/trigger/<jobId>`

function answer(
  request: IncomingMessage,
  token: string,
  trigger: Trigger,
): { status: number; body?: string } {
  const { path, query } = addressOf(request)
  const [, id] = /^\/trigger\/(.*)$/s.exec(path) ?? []
  if (request.method !== 'POST' || id === undefined) return { status: 404 }
  // Checked ahead of the trigger: a caller with a wrong token gets 403 whether or not the job
  // exists.
  if (!sameToken(query.get('token') ?? '', token)) return { status: 403, body: 'bad token' }
  try {
    const refusal = trigger(decodeURIComponent(id))
    if (!refusal) return { status: 200, body: '{"accepted":true}' }
    const body = JSON.stringify({ accepted: false, error: refusal })
    return { status: refusal === 'JOB_NOT_FOUND' ? 404 : 409, body }
  } catch {
    // A malformed escape such as %ZZ makes decodeURIComponent throw; that and a throwing trigger
    // both end here, as an answer to this one request.
    return { status: 500 }
  }
}
