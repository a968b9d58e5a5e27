import { extname } from 'node:path'

const UTF8 = '; charset=utf-8'

/** What a page of the site gets. */
const MIME: Record<string, string> = {
  '.html': `text/html${UTF8}`,
  '.htm': `text/html${UTF8}`,
  '.js': `text/javascript${UTF8}`,
  '.mjs': `text/javascript${UTF8}`,
  '.css': `text/css${UTF8}`,
  '.json': `application/json${UTF8}`,
  '.map': `application/json${UTF8}`,
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.avif': 'image/avif',
  '.svg': 'image/svg+xml',
  '.ico': 'image/x-icon',
  '.bmp': 'image/bmp',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
  '.ttf': 'font/ttf',
  '.otf': 'font/otf',
  '.txt': `text/plain${UTF8}`,
  '.md': `text/plain${UTF8}`,
  '.log': `text/plain${UTF8}`,
  '.markdown': `text/markdown${UTF8}`,
  '.xml': `application/xml${UTF8}`,
  '.csv': `text/csv${UTF8}`,
  '.pdf': 'application/pdf',
  '.wasm': 'application/wasm',
  '.mp4': 'video/mp4',
  '.webm': 'video/webm',
  '.mp3': 'audio/mpeg',
  '.wav': 'audio/wav',
  '.ogg': 'audio/ogg',
}

/** What keeps its type when a file is shown for itself. Everything else is text then, pages and scripts included. */
const RAW_MIME = new Set(
  '.pdf .png .jpg .jpeg .gif .webp .svg .bmp .ico .mp4 .webm .mp3 .wav .ogg .json .xml .csv'.split(' '),
)

export type ArtifactKind = 'pdf' | 'image' | 'video' | 'audio' | 'markdown' | 'text' | 'code'

const ARTIFACT_TYPES = new Map<string, ArtifactKind>()
for (const [kind, extensions] of [
  ['pdf', '.pdf'],
  ['image', '.png .jpg .jpeg .gif .webp .svg .bmp .ico'],
  ['video', '.mp4 .webm'],
  ['audio', '.mp3 .wav .ogg'],
  ['markdown', '.md .markdown'],
  ['text', '.txt .json .xml .csv .log'],
  ['code', '.js .ts .tsx .jsx .py .rs .go .java .c .cpp .h .css'],
] as const) {
  for (const extension of extensions.split(' ')) ARTIFACT_TYPES.set(extension, kind)
}

const extensionOf = (name: string): string => extname(name).toLowerCase()

/** The type under which a file is part of a site; undefined when a browser would only download it. */
export const siteType = (name: string): string | undefined => MIME[extensionOf(name)]

export function rawType(name: string): string {
  const extension = extensionOf(name)
  return (RAW_MIME.has(extension) && MIME[extension]) || `text/plain${UTF8}`
}

/** How the viewer shows a file; undefined when it doesn't. */
export const artifactKind = (name: string): ArtifactKind | undefined => ARTIFACT_TYPES.get(extensionOf(name))

export const artifactLabel = (name: string): string => (artifactKind(name) ?? 'file').toUpperCase()

export const isHtml = (name: string): boolean => /\.html?$/i.test(name)
