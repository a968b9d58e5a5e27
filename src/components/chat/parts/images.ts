import { isRecord } from '../../../../shared/base/isRecord.ts'
import { parseRecord } from '../../../../shared/base/parseRecord.ts'
import { leafName } from '../../../lib/paths.ts'

/** An image of a tool's result. */
export interface ImageRef {
  /** A data address or the path of a file. */
  src: string
  filename: string
  width?: number
  height?: number
  bytes?: number
  isPath: boolean
}

type Size = Pick<ImageRef, 'width' | 'height' | 'bytes'>

const TYPES = 'png|jpe?g|gif|webp|bmp|avif'
const DATA_URL = new RegExp(`^data:image/(${TYPES});base64,([A-Za-z0-9+/=]+)$`, 'i')
const FILE = new RegExp(`\\.(?:${TYPES})$`, 'i')
const GENERATED = new RegExp(`Image generated\\s*→\\s*(\\S+\\.(?:${TYPES}))(?:\\s*\\(([^)]*)\\))?`, 'i')

/** The images that a result holds: in its list, as a record in its text, or as the line that a generated one leaves. */
export function collectImages(text: string, images: unknown, good: boolean): ImageRef[] {
  if (!good) return []
  const trimmed = text.trim()
  const found = [...listed(images), ...recorded(trimmed), generated(trimmed)].filter(
    (image) => image !== undefined,
  )
  return found.filter((image, at) => found.findIndex((one) => one.src === image.src) === at)
}

const listed = (images: unknown, size?: Size): (ImageRef | undefined)[] =>
  Array.isArray(images) ? images.map((entry) => imageOf(sourceOf(entry), size)) : []

function sourceOf(entry: unknown): unknown {
  if (!isRecord(entry)) return entry
  return [entry.dataUrl, entry.url, entry.path].find((source) => typeof source === 'string')
}

function recorded(text: string): (ImageRef | undefined)[] {
  const record = text.startsWith('{') ? parseRecord(text) : null
  if (record?.ok !== true) return []
  const { dataUrl, path, width, height, bytes, size } = record
  const details = sizeOf(width, height, bytes ?? size)
  const own = typeof dataUrl === 'string' ? imageOf(dataUrl, details, path) : undefined
  const file = typeof dataUrl === 'string' ? undefined : imageOf(path, details)
  return [own, ...listed(record.images, details), file]
}

function generated(text: string): ImageRef | undefined {
  const [, path, note = ''] = text.match(GENERATED) ?? []
  const [, width, height] = note.match(/(\d+)\s*[x×]\s*(\d+)/) ?? []
  const kilobytes = note.match(/(\d+(?:\.\d+)?)\s*KB\b/i)?.[1]
  return imageOf(path, sizeOf(Number(width), Number(height), Number(kilobytes) * 1024))
}

/** Nothing for a source that is no image. `path` only names an image that comes as data. */
function imageOf(source: unknown, size: Size = {}, path?: unknown): ImageRef | undefined {
  if (typeof source !== 'string') return undefined
  const [, type, payload] = source.match(DATA_URL) ?? []
  if (type && payload) {
    const ending = type.toLowerCase().replace('jpeg', 'jpg')
    const filename = typeof path === 'string' && path ? leafName(path) : `image.${ending}`
    return { ...sizeOf(0, 0, payloadBytes(payload)), ...size, src: source, filename, isPath: false }
  }
  const file = source
    .trim()
    .replace(/^file:\/\//i, '')
    .replace(/^["']|["']$/g, '')
  return FILE.test(file) ? { ...size, src: file, filename: leafName(file), isPath: true } : undefined
}

function payloadBytes(payload: string): number {
  const padding = payload.match(/={1,2}$/)?.[0].length ?? 0
  return Math.floor((payload.length * 3) / 4) - padding
}

function sizeOf(width: unknown, height: unknown, bytes: unknown): Size {
  const known = Object.entries({ width, height, bytes }).filter(
    ([, value]) => typeof value === 'number' && Number.isFinite(value) && value > 0,
  )
  return Object.fromEntries(known.map(([name, value]) => [name, Math.round(Number(value))]))
}

/** "shot.png · 800×600 · 12KB" */
export function imageCaption({ filename, width, height, bytes }: ImageRef): string {
  const pixels = width && height ? `${width}×${height}` : ''
  const size = !bytes || bytes < 1024 ? bytes && `${bytes}B` : `${Math.round(bytes / 1024)}KB`
  return [filename, pixels, size].filter(Boolean).join(' · ')
}

/** Where the page finds it. The program serves image files out of the folders that are open to the agent. */
export const imageAddress = ({ src, isPath }: ImageRef): string =>
  isPath ? `/local-image?path=${encodeURIComponent(src)}` : src
