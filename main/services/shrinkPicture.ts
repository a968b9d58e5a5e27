import { platform } from '../platform/index.ts'

/**
 * The picture as a PNG of at most so many pixels on its longer side. The window's own page does it: a browser has what
 * it takes, and the main half would stand still meanwhile.
 */
export async function shrinkPicture(picture: Buffer, longestSide: number): Promise<Buffer> {
  const window = platform().window()
  if (!window) throw new Error('There is no window that could make the picture smaller.')
  const base64 = await window.evaluate(
    `(${shrinkInPage})(${JSON.stringify(picture.toString('base64'))}, ${longestSide})`,
  )
  return Buffer.from(String(base64), 'base64')
}

/** Runs in the page, so it is handed over as text. */
const shrinkInPage = `async (base64, longestSide) => {
  const bytes = Uint8Array.from(atob(base64), (letter) => letter.charCodeAt(0))
  const picture = await createImageBitmap(new Blob([bytes]))
  const scale = Math.min(1, longestSide / Math.max(picture.width, picture.height))
  const side = (length) => Math.max(1, Math.round(length * scale))
  const canvas = new OffscreenCanvas(side(picture.width), side(picture.height))
  const context = canvas.getContext('2d')
  context.imageSmoothingQuality = 'high'
  context.drawImage(picture, 0, 0, canvas.width, canvas.height)
  const smaller = await canvas.convertToBlob()
  const address = await new Promise((resolve) => {
    const reader = new FileReader()
    reader.onload = () => resolve(reader.result)
    reader.readAsDataURL(smaller)
  })
  return address.slice(address.indexOf(',') + 1)
}`
