import { asString } from '../../toolkit/args.ts'
import { fail, ok } from '../../toolkit/context.ts'
import { markObjections } from '../markObjections.ts'
import { onDesktop } from './onDesktop.ts'

const COPIED = { kind: 'web', origin: 'clipboard_read', where: 'the clipboard' } as const

export const clipboardRead = onDesktop('The clipboard is', async (desktop, _args, { sessionId }) => {
  const read = await desktop.clipboardRead()
  if (!read.ok) return fail(`clipboard_read: ${read.error}`)
  if (read.text !== '') {
    // It was often copied from a page, where it would have been a reason for caution.
    markObjections(sessionId, COPIED, read.text)
    return ok(read.text)
  }
  const picture = await desktop.clipboardImage()
  return ok(
    picture
      ? JSON.stringify({ ok: true, ...picture, note: 'The clipboard holds this picture.' })
      : '[the clipboard holds no text, and no picture that can be shown]',
  )
})

export const clipboardWrite = onDesktop('The clipboard is', async (desktop, args) => {
  const text = asString(args.text)
  const written = await desktop.clipboardWrite(text)
  return written.ok
    ? ok(`Copied ${text.length} characters to the clipboard.`)
    : fail(`clipboard_write: ${written.error}`)
})
