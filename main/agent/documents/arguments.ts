import { asString } from '../toolkit/args.ts'
import type { ToolArgs } from '../toolkit/context.ts'

/* What a document is made of. Models have many names for each part; the first that is usable counts. */

const CONTENT_KEYS = ['content', 'text', 'body', 'markdown', 'md', 'document', 'source', 'input']
export const BUILDER_FORMAT_KEYS =
  'format fmt type fileType file_type outputFormat output_format ext extension'.split(' ')
export const BUILDER_TITLE_KEYS = ['title', 'name', 'heading', 'header', 'subject']
export const BUILDER_HTML_KEYS = ['contentIsHtml', 'isHtml', 'html', 'rawHtml']
export const BUILDER_RTL_KEYS = ['rtl', 'rightToLeft', 'dir_rtl']

/** Marks that are copied along with a text. In a document they would stand between letters that belong together. */
const COPIED_MARKS = /[\u200B-\u200F\u202A-\u202E\u2066-\u2069\uFEFF]/g

/** The document's text as it was given, an empty one included. The items of a list are its lines. */
export function builderContent(args: ToolArgs): string {
  for (const key of CONTENT_KEYS) {
    const value = args[key]
    if (typeof value === 'string') return value.replace(COPIED_MARKS, '').normalize('NFC')
    if (Array.isArray(value)) return value.map(asString).join('\n')
    if (typeof value === 'number' || typeof value === 'boolean') return String(value)
  }
  return ''
}

export const builderFlag = (args: ToolArgs, keys: readonly string[]): boolean =>
  keys.some((key) => args[key] === true || args[key] === 'true')
