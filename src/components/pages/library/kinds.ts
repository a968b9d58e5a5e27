/*
 * Gives the kinds of library files their bilingual labels and icons, and decides whether a file
 * passes the shelf's filter. The filter joins a kind with a typed query, and both have to fit. The
 * list of names is taken from the label table, so a kind added to the table turns up in both.
 */
import { Download, File, FileText, Image, type LucideIcon, PackageOpen } from 'lucide-react'
import type { LibraryItem, LibraryKind } from '../../../../shared/learned/library.ts'
import type { Bilingual } from '../../../../shared/run/vocabulary.ts'

/** In the order of the shelf. */
export const LIBRARY_KINDS: Record<LibraryKind, { label: Bilingual; icon: LucideIcon }> = {
  image: { label: { en: 'Image', ar: 'صورة' }, icon: Image },
  document: { label: { en: 'Document', ar: 'مستند' }, icon: FileText },
  download: { label: { en: 'Download', ar: 'تنزيل' }, icon: Download },
  export: { label: { en: 'Export', ar: 'تصدير' }, icon: PackageOpen },
  file: { label: { en: 'File', ar: 'ملف' }, icon: File },
}
/**
 * String keys such as these keep the order they are written in, so moving a row of the table moves
 * the kind here too.
 */
export const KIND_NAMES = Object.keys(LIBRARY_KINDS) as LibraryKind[]

/** A newer main half may know further kinds. */
export const libraryKindOf = ({ kind }: Pick<LibraryItem, 'kind'>) =>
  LIBRARY_KINDS[kind] ?? LIBRARY_KINDS.file

/** What the user looks for. */
export interface Wanted {
  kind: LibraryKind | 'all'
  query: string
}
export const EVERYTHING: Wanted = { kind: 'all', query: '' }

export function isWanted({ kind, title, path }: LibraryItem, wanted: Wanted): boolean {
  // A query of mere blanks trims to nothing, which any string includes, so then the kind alone
  // decides.
  const query = wanted.query.trim().toLowerCase()
  const fits = wanted.kind === 'all' || wanted.kind === kind
  return fits && (title.toLowerCase().includes(query) || path.toLowerCase().includes(query))
}
