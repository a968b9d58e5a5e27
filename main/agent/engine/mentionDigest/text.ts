import { relative, resolve, sep } from 'node:path'
import { stripVTControlCharacters } from 'node:util'
import { oneLine } from '../../../../shared/base/text.ts'
import { isInside } from '../../../services/files/roots.ts'

/** A text without colours and control characters, its lines parted by line feeds. */
export const stripAnsi = (text = ''): string =>
  stripVTControlCharacters(text.replace(/\r\n?/g, '\n')).replace(/[^\P{Cc}\t\n]/gu, '')

/** The same in one line, cut at the limit. */
export const cleanLine = (text: string | undefined, limit: number): string => oneLine(stripAnsi(text), limit)

/** One form for all ways to write a path. */
export const pathKey = (path: string): string =>
  stripAnsi(path)
    .replace(/[\\/]+/g, '/')
    .replace(/^\.\//, '')
    .replace(/\/$/, '')
    .toLowerCase()

export const withSlashes = (path: string): string => path.replaceAll(sep, '/')

/** A path from the root's folder, joined with "/"; null unless it leads to something in that folder. */
export function pathIn(root: string, path: string): string | null {
  const place = resolve(root, path)
  const way = relative(root, place)
  return way !== '' && isInside(root, place) ? withSlashes(way) : null
}

/** An option in whole numbers, kept within its bounds. */
export function clampOption(value: number | undefined, min: number, max: number, usual: number): number {
  return Number.isFinite(value) ? Math.min(max, Math.max(min, Math.floor(value ?? usual))) : usual
}
