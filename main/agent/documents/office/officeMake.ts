/*
 * Makes PowerPoint, Word and Excel files out of tool arguments. The three tools share one course:
 * settle the destination, let the plan for that kind check and trim the arguments, measure the
 * payload, build the bytes, and hand them to saveDocument with the text for the approval card. A
 * plan does no building itself; it returns the payload for the card and a make function, which
 * runs only once the payload is known to fit.
 */
import { stat } from 'node:fs/promises'
import { formatBytes } from '../../../../shared/base/formatBytes.ts'
import { isRecord } from '../../../../shared/base/isRecord.ts'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import { asString } from '../../toolkit/args.ts'
import { fail, ok, type ToolArgs, type ToolExecutor } from '../../toolkit/context.ts'
import { BUILDER_RTL_KEYS, BUILDER_TITLE_KEYS, builderContent, builderFlag } from '../arguments.ts'
import { BUILDER_PATH_KEYS, builderArg, resolveBuilderWritePath } from '../destination.ts'
import { runJob } from '../runJob.ts'
import { saveDocument } from '../save.ts'
import type { Cell } from './grid.ts'
import type { SlideInput } from './slides.ts'
import type { SheetInput } from './workbook.ts'

/** As JSON, in characters. */
const MAX_PAYLOAD = 4 * 1024 * 1024
const MAX_SLIDES = 40
const MAX_BULLETS = 12
const MAX_NOTES = 2000
const MAX_SHEETS = 20
/** A card shows the content of a document only when it is short. */
const SHOWN_PAYLOAD = 500
/**
 * Matches one letter of the Arabic script anywhere, which is enough for the answer to report
 * right-to-left text.
 */
const ARABIC = /\p{Script=Arabic}/u

/** What a document is made of, as the card shows it, and the work of making it. */
interface Plan {
  /**
   * Holds what is left after trimming, so the size limit and the card both go by what will really
   * be in the document.
   */
  payload: object
  make(signal: AbortSignal): Promise<Uint8Array>
  /** What the limits have cut off. */
  leftOut?: string
}

/** Its message is the tool's answer: the arguments don't make a document. */
class Unusable extends Error {}

const PLANS = { pptx: planDeck, docx: planDocument, xlsx: planWorkbook }

/**
 * Gives the executor for one kind. The kind also supplies the tool's name, the file ending and the
 * label in the answers, so the keys of PLANS must match all of these.
 */
const officeMake =
  (kind: keyof typeof PLANS): ToolExecutor =>
  async (args, ctx) => {
    const tool = `${kind}_make`
    const destination = await resolveBuilderWritePath(
      builderArg(args, BUILDER_PATH_KEYS),
      ctx,
      tool,
      `.${kind}`,
    )
    if (!destination.ok) return fail(destination.output)
    const { path } = destination

    let plan: Plan
    try {
      plan = PLANS[kind](args)
    } catch (error) {
      // The message goes out unchanged, so whoever throws an Unusable writes the complete answer,
      // with the tool's name where it is wanted.
      if (error instanceof Unusable) return fail(error.message)
      throw error
    }
    // Measured before anything is built, so an oversized request costs no building and no question
    // to the user.
    const content = JSON.stringify(plan.payload)
    if (content.length > MAX_PAYLOAD)
      return fail(
        `payload too large (${formatBytes(content.length)}; cap ${formatBytes(MAX_PAYLOAD)}) — split the document.`,
      )

    let bytes: Uint8Array
    try {
      bytes = await plan.make(ctx.signal)
    } catch (error) {
      return fail(`${tool}: ${messageOf(error)}`)
    }
    const size = formatBytes(bytes.length)
    const label = kind.toUpperCase()
    // Used only to choose between "Replace" and "Create" in the title; a failing stat counts as no
    // file.
    const isThere = await stat(path).catch(() => null)
    const refusal = await saveDocument(
      {
        path,
        bytes,
        title: `${isThere ? 'Replace' : 'Create'} ${label}`,
        detail: [
          path,
          `${size} · via native OOXML writer`,
          ...(content.length <= SHOWN_PAYLOAD ? [content] : []),
        ].join('\n'),
        newText: `[${kind} document]`,
        library: { title: '', origin: tool },
      },
      ctx,
    )
    // saveDocument returns an outcome only when the file was not saved, and that outcome is the
    // tool's answer.
    if (refusal) return refusal
    // The path is tested too, so an Arabic file name alone is enough. JSON.stringify leaves Arabic
    // letters as they are, so they can be found in the content.
    const rtl = ARABIC.test(path + content) ? 'enabled' : 'not needed'
    return ok(
      [
        `${label} created: ${path} (${size}, via native OOXML writer). RTL/Arabic: ${rtl}.`,
        ...(plan.leftOut ? [`Left out: ${plan.leftOut}.`] : []),
        'Next: open_path to view it.',
      ].join('\n'),
    )
  }

export const pptxMake = officeMake('pptx')
export const docxMake = officeMake('docx')
export const xlsxMake = officeMake('xlsx')

function planDeck(args: ToolArgs): Plan {
  // The first argument wins if it is a list, even an empty one; the aliases are looked at only
  // when it isn't.
  const given = listOf(args.slides, args.deck ?? args.pages)
  if (given.length === 0)
    throw new Unusable(
      'pptx_make: missing slides. Fix: pass "slides" as an array of {title, bullets, notes} (aliases: deck, pages).',
    )
  if (given.length > MAX_SLIDES)
    throw new Unusable(`Too many slides (${given.length}; cap ${MAX_SLIDES}) — split the deck.`)
  let cut = 0
  const slides = given.map((entry, at): SlideInput => {
    const slide = isRecord(entry) ? entry : {}
    const title = builderArg(slide, BUILDER_TITLE_KEYS)
    if (!title) throw new Error(`slide ${at + 1} is missing its title.`)
    // Blank bullets go before the limit is applied, so they neither use up one of the 12 places
    // nor count as left out.
    const bullets = listOf(slide.bullets, slide.points)
      .map(textOf)
      .filter((text) => text.trim())
    // Added up over the whole deck: slides with 15 and 13 bullets give 3 + 1, reported as 4.
    cut += Math.max(0, bullets.length - MAX_BULLETS)
    const notes = builderArg(slide, ['notes', 'note', 'speakerNotes']).slice(0, MAX_NOTES)
    return { title, bullets: bullets.slice(0, MAX_BULLETS), notes }
  })
  const title = builderArg(args, BUILDER_TITLE_KEYS)
  const isRtl = builderFlag(args, BUILDER_RTL_KEYS)
  return {
    payload: { title, slides },
    make: (signal) => runJob('slides', { title, slides, isRtl }, { signal }),
    ...(cut > 0 && { leftOut: `${cut} bullet(s) past the ${MAX_BULLETS} that a slide holds` }),
  }
}

function planDocument(args: ToolArgs): Plan {
  const text = builderContent(args)
  if (!text.trim())
    throw new Unusable(
      'docx_make: missing content. Fix: pass the document body as "content" (aliases: text, body, markdown).',
    )
  const title = builderArg(args, BUILDER_TITLE_KEYS)
  const isRtl = builderFlag(args, BUILDER_RTL_KEYS)
  return {
    payload: { title, content: text },
    make: (signal) => runJob('word', { text, title, isRtl }, { signal }),
  }
}

function planWorkbook(args: ToolArgs): Plan {
  const given = listOf(args.sheets, args.worksheets ?? args.tables)
  // Without sheets the call may still carry plain text, which becomes a workbook by the other
  // route.
  if (given.length === 0) return planTextSheet(args)
  // Cut before checking, so a faulty sheet past the twentieth does not fail the call.
  const sheets = given.slice(0, MAX_SHEETS).map(sheetOf)
  const cut = given.length - sheets.length
  return {
    payload: { sheets },
    make: (signal) => runJob('workbook', { sheets }, { signal }),
    ...(cut > 0 && { leftOut: `${cut} sheet(s) past the ${MAX_SHEETS} that one call makes` }),
  }
}

function planTextSheet(args: ToolArgs): Plan {
  // The first of the three that isn't blank is taken, in this order and untrimmed, since leading
  // empty cells can matter.
  const text = ['csv', 'text', 'content'].map((key) => asString(args[key])).find((given) => given.trim())
  if (!text)
    throw new Unusable(
      'xlsx_make: provide sheets:[{name, rows}] or csv text (aliases: worksheets/tables, text/content).',
    )
  return {
    payload: { csv: text },
    async make(signal) {
      // Text is parsed within the job, so text without rows shows up only here. The job reports it
      // as a result; throwing it lets the executor answer as for any failed build, such as
      // "xlsx_make: No rows detected in content."
      const made = await runJob('textWorkbook', { text }, { signal })
      if (made.ok) return made.bytes
      throw new Error(made.error)
    },
  }
}

/**
 * Rows must be lists of cells; rows given as records, such as {a: 1}, are refused.
 */
function sheetOf(entry: unknown): SheetInput {
  const sheet = isRecord(entry) ? entry : {}
  const rows = listOf(sheet.rows, sheet.data)
  if (rows.length === 0 || !rows.every(Array.isArray))
    throw new Unusable('Each sheet needs a non-empty rows grid ("rows" or "data").')
  return { name: builderArg(sheet, BUILDER_TITLE_KEYS) || 'Sheet', rows: rows.map((row) => row.map(cellOf)) }
}

/** The first of the two that is a list. */
const listOf = (...candidates: unknown[]): unknown[] => candidates.find(Array.isArray) ?? []

/**
 * Objects and lists become JSON, so a nested value stays readable as text.
 */
const textOf = (value: unknown): string =>
  typeof value === 'object' && value !== null ? JSON.stringify(value) : asString(value)

/**
 * Unlike the cells of CSV text, a string here stays a string: "8" is not turned into a number.
 * Empty text becomes null, an empty cell.
 */
const cellOf = (value: unknown): Cell =>
  typeof value === 'number' || typeof value === 'boolean' ? value : textOf(value) || null
