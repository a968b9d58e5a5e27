import { readFile, stat } from 'node:fs/promises'
import { resolve } from 'node:path'
import { imageTypeOf, pictureTypeOf } from '../../providers/wire/images.ts'

const MAX_IMAGES = 5
const MAX_BYTES = 5 * 1024 * 1024
/** The same picture as text, which Base64 makes longer by a third. */
const MAX_URL_CHARS = MAX_BYTES * 1.4
const MAX_PATH_CHARS = 1024

/** The first pictures of a row as data addresses. One that cannot be had never holds up the message. */
export async function resolveImages(images: readonly unknown[], workspace: string): Promise<string[]> {
  const urls: string[] = []
  for (const image of images) {
    if (urls.length >= MAX_IMAGES) break
    const url = typeof image === 'string' ? await dataUrl(image, workspace) : null
    if (url) urls.push(url)
  }
  return urls
}

async function dataUrl(image: string, workspace: string): Promise<string | null> {
  if (image.startsWith('data:image/')) return image.length <= MAX_URL_CHARS ? image : null
  if (!imageTypeOf(image) || image.includes('..') || image.length > MAX_PATH_CHARS) return null
  const path = resolve(workspace, image)
  try {
    const found = await stat(path)
    if (!found.isFile() || found.size > MAX_BYTES) return null
    const bytes = await readFile(path)
    const mime = pictureTypeOf(bytes)
    return mime ? `data:${mime};base64,${bytes.toString('base64')}` : null
  } catch {
    return null
  }
}
