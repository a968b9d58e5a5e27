/*
 * Turns the text of a call into a document and saves it where the caller wants it. Both tools
 * start with wantedDocument, which yields a destination and a source or an answer to return at
 * once. One then picks a builder by format, while the other goes straight to makePdf. The document
 * is complete in memory before saveDocument is called, so a failed build leaves an existing file
 * as it was. Errors of a build are caught and told as failed outcomes.
 */
import { existsSync } from 'node:fs'
import { extname } from 'node:path'
import { formatBytes } from '../../../shared/base/formatBytes.ts'
import { fail, ok, type ToolContext, type ToolExecutor, type ToolOutcome } from '../toolkit/context.ts'
import { errLine } from '../toolkit/failures.ts'
import {
  BUILDER_FORMAT_KEYS,
  BUILDER_HTML_KEYS,
  BUILDER_RTL_KEYS,
  BUILDER_TITLE_KEYS,
  builderContent,
  builderFlag,
} from './arguments.ts'
import { BUILDER_PATH_KEYS, builderArg, resolveBuilderWritePath } from './destination.ts'
import { makePdf, type PdfRenderer } from './pdf/chain.ts'
import type { PageSource } from './pdf/page.ts'
import { runJob } from './runJob.ts'
import { saveDocument } from './save.ts'

/** In characters. */
const DOC_CAP_BYTES = 12 * 1024 * 1024

const UNICODE_LABEL = 'offline Unicode PDF (embedded Cairo Arabic/Latin font, RTL, ToUnicode)'
const DOCUMENT_LABELS: Record<PdfRenderer, string> = {
  print: 'html→print engine (full CSS/unicode/RTL)',
  unicode: UNICODE_LABEL,
  latin: 'offline text-PDF fallback (built-in Latin fonts)',
}
const PDF_LABELS: Record<PdfRenderer, string> = {
  print: 'html→print engine (full CSS, Unicode + Arabic/RTL)',
  unicode: UNICODE_LABEL,
  latin: 'offline text-PDF (headings/bullets/tables/code; built-in Latin fonts)',
}

/**
 * The label is shown on the approval card and in the answer. The note is put right behind the
 * answer's last sentence, so it has to bring its own space or line break.
 */
interface Built {
  bytes: Uint8Array | string
  label: string
  note?: string
}

/** Makes one format of a text. What the text itself doesn't allow is an answer, not an error. */
type Build = (source: PageSource, signal: AbortSignal) => Promise<Built | { refused: string }>

/**
 * The body goes out as it came; title, direction and the HTML flag have no effect.
 */
const plainWrite: Build = async ({ body }) => ({ bytes: body, label: 'plain write' })

/**
 * The keys are at once the formats that may be asked for and the extensions that are understood. A
 * new one works as soon as it stands here, but the message in makeDocument names them by hand.
 */
const FORMATS: Record<string, Build> = {
  async pdf(source, signal) {
    const { bytes, renderer, note } = await makePdf(source, { signal, isSimple: true })
    return { bytes, label: DOCUMENT_LABELS[renderer], note }
  },
  async docx({ body, title, isHtml, isRtl }, signal) {
    // The word job takes text, not markup, so HTML is turned into Markdown first.
    const text = isHtml ? await runJob('markdown', { html: body }, { signal }) : body
    const bytes = await runJob('word', { text, title, isRtl }, { signal })
    return { bytes, label: 'native docx (OOXML, bidi/Arabic-aware)' }
  },
  async xlsx({ body }, signal) {
    const made = await runJob('textWorkbook', { text: body }, { signal })
    // A text that makes no workbook is refused with the job's own words, while a job that throws
    // is told as a failed generation.
    return made.ok ? { bytes: made.bytes, label: 'native xlsx (OOXML)' } : { refused: made.error }
  },
  async html(source, signal) {
    // A body that is HTML already is kept as it is, without a page around it.
    const page = source.isHtml
      ? source.body
      : await runJob('page', { ...source, isPrinted: false }, { signal })
    return { bytes: page, label: 'html write' }
  },
  md: plainWrite,
  csv: plainWrite,
  txt: plainWrite,
}

export const makeDocument: ToolExecutor = async (args, ctx) => {
  const wanted = await wantedDocument(args, ctx, {
    tool: 'make_document',
    contentFix: 'pass the document body as "content" (aliases: text, body, markdown).',
  })
  // Only an outcome has an output, so this tells an answer from a document to be made.
  if ('output' in wanted) return wanted
  const { path, source } = wanted

  // The format does not change the path: "MD" asked for "a.txt" writes Markdown into a.txt.
  const format = formatOf(builderArg(args, BUILDER_FORMAT_KEYS), path)
  // Names such as "constructor" exist on every plain object; without the check for own keys one of
  // them would be taken for a builder.
  const build = Object.hasOwn(FORMATS, format) && FORMATS[format]
  if (!build) return fail(`Unsupported format "${format}". Use pdf | docx | xlsx | html | md | csv | txt.`)

  let built: Awaited<ReturnType<Build>>
  try {
    // The HTML flag is read only here. wantedDocument sets it to false, and pdfMake leaves it so.
    built = await build({ ...source, isHtml: builderFlag(args, BUILDER_HTML_KEYS) }, ctx.signal)
  } catch (error) {
    return fail(`Document generation failed: ${errLine(error)}`)
  }
  if ('refused' in built) return fail(built.refused)
  const { bytes, label, note = '' } = built
  // Counts UTF-8 bytes for a text, so "é" is 2, and the plain length for binary data.
  const size = Buffer.byteLength(bytes)
  if (size === 0) return fail('Document generation produced no data.')

  // Gives back an outcome only when the document was not saved, as after a refusal; that is
  // returned as it is.
  const failure = await saveDocument(
    {
      path,
      bytes,
      title: existsSync(path) ? 'Replace document' : 'Create document',
      detail: `${path}\nformat: ${format} · ${size} bytes · via ${label}`,
      newText: `[${format} document, ${size} bytes]`,
      unwritable: (reason) =>
        `make_document: could not write ${path} (${reason}). Fix: check that the parent folder is writable and that you approved the destination if it is outside the workspace; parent folders are created automatically. Do not change the argument shape — only the destination permission can be at fault.`,
      library: { title: source.title, origin: 'make_document' },
    },
    ctx,
  )
  if (failure) return failure
  return ok(
    `Created ${format.toUpperCase()} document: ${path}\nsize: ${size} bytes · renderer: ${label}\nNext: the Preview panel can display PDFs/HTML/MD directly — run preview(action:"static") on it or open_path.${note}`,
  )
}

export const pdfMake: ToolExecutor = async (args, ctx) => {
  // With this extension "hello.md" is written as "hello.pdf". makeDocument passes none and keeps
  // the path as given.
  const wanted = await wantedDocument(args, ctx, {
    tool: 'pdf_make',
    contentFix: 'pass markdown as "content" (aliases: text, body, markdown).',
    extension: '.pdf',
  })
  if ('output' in wanted) return wanted
  const { path, source } = wanted

  let made: Awaited<ReturnType<typeof makePdf>>
  try {
    // Runs without isSimple, which the pdf format above sets, and has its own labels for the same
    // renderers.
    made = await makePdf(source, { signal: ctx.signal })
  } catch (error) {
    return fail(`pdf_make generation failed: ${errLine(error)}`)
  }
  const label = PDF_LABELS[made.renderer]
  const size = made.bytes.length
  const failure = await saveDocument(
    {
      path,
      bytes: made.bytes,
      title: existsSync(path) ? 'Replace PDF' : 'Create PDF',
      detail: `${path}\n${size} bytes · via ${label}`,
      newText: `[pdf, ${size} bytes]`,
      unwritable: (reason) =>
        `pdf_make: could not write ${path} (${reason}). Fix: check the parent folder is writable and that an outside-workspace destination was approved; parent folders are created automatically. Do not change the argument shape — only the destination permission can be at fault.`,
      library: { title: source.title, origin: 'pdf_make' },
    },
    ctx,
  )
  if (failure) return failure
  return ok(
    `PDF created: ${path} (${formatBytes(size)}, ${label}).\nNext: preview(action:"static") on the file or open_path to view it.${made.note}`,
  )
}

/** What the model asks for, with a place that may be written; or the tool's answer. */
async function wantedDocument(
  args: Parameters<ToolExecutor>[0],
  ctx: ToolContext,
  { tool, contentFix, extension }: { tool: string; contentFix: string; extension?: string },
): Promise<{ path: string; source: PageSource } | ToolOutcome> {
  const raw = builderArg(args, BUILDER_PATH_KEYS)
  const body = builderContent(args)
  // Without a destination the content is not looked at, so that resolveBuilderWritePath can name
  // the missing path first, even when both are missing.
  if (raw) {
    if (!body.trim()) return fail(`${tool}: missing content. Fix: ${contentFix}`)
    // Exactly 12,582,912 characters still pass.
    if (body.length > DOC_CAP_BYTES)
      return fail(`content too large (${body.length} chars; cap ${DOC_CAP_BYTES}).`)
  }
  // May ask the user about a place outside the workspace, so it comes after the checks that need
  // no question.
  const place = await resolveBuilderWritePath(raw, ctx, tool, extension)
  // The refusal already has the shape of an outcome, with ok and output.
  if (!place.ok) return place
  const title = builderArg(args, BUILDER_TITLE_KEYS)
  return {
    path: place.path,
    source: { body, title, isHtml: false, isRtl: builderFlag(args, BUILDER_RTL_KEYS) },
  }
}

/** The argument counts, then the name of the file. */
function formatOf(asked: string, path: string): string {
  const format = asked.toLowerCase()
  // An unknown format asked for is dropped in favour of the extension: "doc" with "a.pdf" gives
  // "pdf". The extension itself is not checked here, so "a.htm" gives "htm", which makeDocument
  // refuses. A name without one, such as "notes", gives "md".
  return Object.hasOwn(FORMATS, format) ? format : extname(path).slice(1).toLowerCase() || 'md'
}
