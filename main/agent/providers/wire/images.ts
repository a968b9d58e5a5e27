import { extname } from 'node:path'

/** What providers take as a picture, by the end of a file's name. */
const IMAGE_TYPES: Readonly<Record<string, string>> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
}

export const imageTypeOf = (path: string): string | undefined => IMAGE_TYPES[extname(path).toLowerCase()]

const DATA_URL = /^data:(image\/(?:png|jpeg|jpg|gif|webp));base64,([A-Za-z0-9+/=]+)$/

/** The parts of an image's data address, or nothing for an address that no provider takes. */
export function parseDataUrl(url: string): { mediaType: string; data: string } | null {
  const [, type, data] = DATA_URL.exec(url) ?? []
  return type && data ? { mediaType: type === 'image/jpg' ? 'image/jpeg' : type, data } : null
}
