import { setTimeout as sleep } from 'node:timers/promises'
import { imageSize } from 'image-size'
import { messageOf } from '../../shared/base/messageOf.ts'
import { platform } from '../platform/index.ts'
import { pixelsOf } from '../platform/surroundings.ts'
import type { Bounds, Done } from '../platform/types.ts'
import { logLine } from './log/log.ts'
import { showWindow } from './showWindow.ts'
import { shrinkPicture } from './shrinkPicture.ts'

/** More than a model takes in one picture. */
const MAX_PICTURE_BYTES = 6 * 1024 * 1024
const MAX_PICTURE_SIDE = 1600
const MAX_CLIPBOARD_CHARS = 100_000
/** Fonts and pictures take their place after the load. */
const PRINT_SETTLE_MS = 250
const PRINT_MARGINS = { top: 0.6, bottom: 0.6, left: 0.55, right: 0.55 }

/** In the form in which a model gets to see it. */
export interface Picture {
  mime: 'image/png'
  dataUrl: string
}

/** What tools may do with the user's desktop. */
export interface DeviceImpl {
  /** The screen that holds the window. `note` says how a place in the picture is found on the screen. */
  screenshotScreen(): Promise<Done<Picture & { note: string }>>
  /** Where the screens lie, in pixels. */
  screens(): Promise<Bounds[]>
  /** The beginning of the text; empty when the clipboard holds none. */
  clipboardRead(): Promise<Done<{ text: string }>>
  clipboardWrite(text: string): Promise<Done>
  /** Null when the clipboard holds no picture, or one that is too large. */
  clipboardImage(): Promise<Picture | null>
  /** Always shown, wherever the user is. */
  notify(title: string, body: string): Promise<Done>
  /** A path, or an address of the web. */
  openPath(target: string): Promise<Done>
  revealInFolder(path: string): Promise<Done>
  trashItem(path: string): Promise<Done>
  launchApp(app: string): Promise<Done<{ how: string }>>
  /** A whole page of markup as an A4 document. Its scripts don't run. */
  printToPdf(html: string): Promise<Done<{ data: Buffer }>>
}

/** Null when the program runs without a desktop. */
export const device = (): DeviceImpl | null => (platform().window() === null ? null : DESKTOP)

const DESKTOP: DeviceImpl = {
  async screenshotScreen() {
    const taken = await platform().captureScreen()
    if (!taken.ok) return taken
    try {
      const screen = pixelsOf(taken.display)
      const png = await smallEnough(taken.png)
      return { ok: true, ...pictureOf(png), note: placesNote(screen, png) }
    } catch (error) {
      return { ok: false, error: messageOf(error) }
    }
  },
  screens: async () => (await platform().displays()).map(pixelsOf),
  async clipboardRead() {
    const read = await platform().clipboard.readText()
    return read.ok ? { ok: true, text: read.text.slice(0, MAX_CLIPBOARD_CHARS) } : read
  },
  clipboardWrite: (text) => platform().clipboard.writeText(text),
  async clipboardImage() {
    const read = await platform().clipboard.readImage()
    if (!read.ok || !read.png) return null
    try {
      const { width, height } = imageSize(read.png)
      const fits = Math.max(width, height) <= MAX_PICTURE_SIDE
      const png = fits ? read.png : await shrinkPicture(read.png, MAX_PICTURE_SIDE)
      return png.length <= MAX_PICTURE_BYTES ? pictureOf(png) : null
    } catch (error) {
      logLine('warn', 'device', `the picture in the clipboard can't be shown: ${messageOf(error)}`)
      return null
    }
  },
  notify: (title, body) =>
    platform().notify({
      title: title.trim().slice(0, 80) || 'Varova',
      body: body.slice(0, 240),
      onClick: () => void showWindow(),
    }),
  openPath: (target) =>
    /^https?:\/\//i.test(target) ? platform().openExternal(target) : platform().openPath(target),
  revealInFolder: (path) => platform().reveal(path),
  trashItem: (path) => platform().trash(path),
  launchApp: (app) => platform().launch(app),
  async printToPdf(html) {
    try {
      const page = await platform().openPage({ width: 1280, height: 900, scripts: false, stayPut: true })
      try {
        await page.write(html)
        await sleep(PRINT_SETTLE_MS)
        const data = await page.print({ margins: PRINT_MARGINS })
        return data.length > 0
          ? { ok: true, data }
          : { ok: false, error: 'printToPDF produced an empty file.' }
      } finally {
        page.close()
      }
    } catch (error) {
      return { ok: false, error: messageOf(error) }
    }
  },
}

const pictureOf = (png: Buffer): Picture => ({
  mime: 'image/png',
  dataUrl: `data:image/png;base64,${png.toString('base64')}`,
})

async function smallEnough(png: Buffer): Promise<Buffer> {
  let smaller = png
  for (let side = MAX_PICTURE_SIDE; smaller.length > MAX_PICTURE_BYTES; side /= 2)
    smaller = await shrinkPicture(png, side)
  return smaller
}

/** A click should land where the model has seen its target. */
function placesNote({ x, y, width, height }: Bounds, png: Buffer): string {
  const picture = imageSize(png)
  const factor = Math.round((width / picture.width) * 1000) / 1000
  const screen = `The screen is ${width}×${height} pixels and begins at ${x},${y}`
  if (factor === 1 && x === 0 && y === 0) return `${screen}: places in the picture are places on the screen.`
  return `${screen}; the picture is ${picture.width}×${picture.height}. On the screen, x = ${x} + ${factor} × the picture's x, and y = ${y} + ${factor} × its y.`
}
