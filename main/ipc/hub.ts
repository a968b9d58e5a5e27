import { platform, type Sender } from '../platform/index.ts'

export type Handler = (...args: unknown[]) => unknown

/** Answers whoever asks. The handler gets what was sent and nothing of the sender. */
export function handle(channel: string, handler: Handler): void {
  platform().handle(channel, (_sender, ...args) => answer(handler, args))
}

/** Answers the application's own page. Anyone else gets `refusal`, or a rejected call where there is none. */
export function handleTrusted(channel: string, handler: Handler, refusal?: object): void {
  platform().handle(channel, async (sender, ...args) => {
    if (isTrustedRenderer(sender)) return answer(handler, args)
    if (refusal) return refusal
    throw new Error('UNTRUSTED_SENDER')
  })
}

async function answer(handler: Handler, args: unknown[]): Promise<unknown> {
  try {
    return await handler(...args)
  } catch (error) {
    throw toError(error)
  }
}

const OWN_PAGE = /^varova:\/\/bundle\//i
const LOOPBACK_PAGE = /^https?:\/\/(localhost|127\.0\.0\.1|\[::1\])(:\d+)?([/?#]|$)/i

/**
 * Whether a request comes from the application's own page. A page of the live preview stands in a frame of the
 * same window, often at a loopback address; so that address counts in the top frame alone, and only while Vite
 * serves the page from there.
 */
export function isTrustedRenderer(sender: Sender): boolean {
  if (!sender.topFrame) return false
  return OWN_PAGE.test(sender.url) || (Boolean(process.env.VAROVA_DEV_URL) && LOOPBACK_PAGE.test(sender.url))
}

/** A text that the page must send. It is passed on as it came, blanks around it included. */
export function strArg(value: unknown, label: string): string {
  if (typeof value === 'string' && value.trim()) return value
  throw new Error(`${label.toUpperCase()}_REQUIRED`)
}

/** Any value as text; nothing is the empty text. */
export const textOf = (value: unknown): string => String(value ?? '')

const toError = (value: unknown): Error => (value instanceof Error ? value : new Error(String(value)))
