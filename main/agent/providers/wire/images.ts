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

const FIRST_BYTES = Object.entries({
  'image/png': /^\x89PNG\r\n/,
  'image/jpeg': /^\xff\xd8\xff/,
  'image/gif': /^GIF8[79]a/,
  'image/webp': /^RIFF[\s\S]{4}WEBP/,
})

/** The same by what a file holds: under the name of a picture there can be anything, also a key. */
export function pictureTypeOf(bytes: Buffer): string | undefined {
  const start = bytes.toString('latin1', 0, 12)
  return FIRST_BYTES.find(([, mark]) => mark.test(start))?.[0]
}

const DATA_URL = /^data:(image\/(?:png|jpeg|jpg|gif|webp));base64,([A-Za-z0-9+/=]+)$/

export interface Picture {
  /** The whole data address. */
  url: string
  mediaType: string
  data: string
}

/** The parts of an image's data address, or nothing for an address that no provider takes. */
export function parseDataUrl(url: string): Picture | null {
  const [, type, data] = DATA_URL.exec(url) ?? []
  return type && data ? { url, mediaType: type === 'image/jpg' ? 'image/jpeg' : type, data } : null
}
