import { setTimeout as sleep } from 'node:timers/promises'
import { messageOf } from '../../../shared/base/messageOf.ts'
import type { HiddenPage } from '../../platform/types.ts'
import { type Look, lookAt, PATIENCE_MS, phase } from './look.ts'

export type PageShot = { ok: true; png: Buffer } | { ok: false; error: string }

const MAX_PNG_BYTES = 8 * 1024 * 1024
const REST_MS = 150

/** A picture of a page as it stands once it has come to rest. It never fails. */
export async function capturePageShot(look: Look): Promise<PageShot> {
  try {
    const png = await lookAt(look, async (page) => {
      await settle(page)
      return phase('capturing the page', page.capture('png', PATIENCE_MS))
    })
    if (png.length <= MAX_PNG_BYTES) return { ok: true, png }
    const size = Math.round(png.length / 1024 / 1024)
    return { ok: false, error: `screenshot too large (${size}MB) — retry with a smaller viewport` }
  } catch (error) {
    return { ok: false, error: messageOf(error) }
  }
}

/** A page that doesn't come to rest is shown as it is. */
async function settle(page: HiddenPage): Promise<void> {
  const fonts = page.evaluate('document.fonts.ready.then(() => 0)', PATIENCE_MS)
  await phase('waiting for fonts', fonts, 2000).catch(() => {})
  const frames = page.evaluate(TWO_FRAMES, PATIENCE_MS)
  await phase('waiting for animation frames', frames, 1000).catch(() => {})
  await sleep(REST_MS)
}

const TWO_FRAMES =
  'new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(() => resolve(0))))'
