import { messageOf } from '../../../shared/base/messageOf.ts'

export type Verified = { ok: true; status: number } | { ok: false; status: number | null; error: string }

/** Proves that an address answers before anybody is told of it. A development server may answer with any status. */
export async function verifyPreviewUrl(url: string, timeoutMs = 1500, needsPage = true): Promise<Verified> {
  if (!URL.canParse(url)) return { ok: false, status: null, error: `invalid preview URL: ${url}` }
  try {
    const signal = AbortSignal.timeout(Math.min(Math.max(timeoutMs, 100), 10_000))
    const { ok, status, body } = await fetch(url, {
      signal,
      headers: { 'user-agent': 'Vavedi-Preview-Probe/1.0' },
    })
    await body?.cancel()
    return ok || !needsPage ? { ok: true, status } : { ok: false, status, error: `HTTP ${status}` }
  } catch (error) {
    // "fetch failed" has the reason behind it.
    const reason = error instanceof Error && error.cause ? error.cause : error
    return { ok: false, status: null, error: messageOf(reason) }
  }
}
