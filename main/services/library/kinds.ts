/*
 * Sorts files into library kinds by their extension alone; the content is not read.
 */
import { extname } from 'node:path'
import type { LibraryKind } from '../../../shared/learned/library.ts'

const EXTENSIONS: Partial<Record<LibraryKind, string>> = {
  image: '.png .jpg .jpeg .webp .gif .svg .bmp .ico .tif .tiff .avif',
  document: '.pdf .docx .doc .xlsx .xls .pptx .ppt .odt .rtf .txt',
  export: '.html .htm',
  file: '.csv .zip .gz .tar .7z .rar .mp3 .mp4 .webm .mov .wav .ogg .woff .woff2 .ttf .otf',
}

/**
 * Turned round for lookup: `.png` leads to `image`, `.zip` to `file`.
 */
const BY_EXTENSION = new Map(
  Object.entries(EXTENSIONS).flatMap(([kind, extensions]) =>
    extensions.split(' ').map((extension) => [extension, kind as LibraryKind] as const),
  ),
)

/**
 * `download` has no extensions above, because the place of a file decides it: the scan gives it to
 * a `file` found in a downloads folder.
 */
const KINDS: readonly LibraryKind[] = ['image', 'document', 'download', 'export', 'file']

export const isLibraryKind = (value: unknown): value is LibraryKind => KINDS.some((kind) => kind === value)

/** By its name; undefined for what no one would look for in a gallery, such as sources. */
export const kindOfFile = (name: string): LibraryKind | undefined =>
  BY_EXTENSION.get(extname(name).toLowerCase())
