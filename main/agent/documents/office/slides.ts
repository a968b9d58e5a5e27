import Presentation from 'pptxgenjs'
import { type Direction, directionOf, documentDirection, xmlSafe } from '../text.ts'

export interface SlideInput {
  title: string
  bullets: string[]
  notes: string
}

export interface DeckInput {
  /** Of the slide that stands before the others; the first of them names it when this is empty. */
  title: string
  slides: SlideInput[]
  isRtl?: boolean
}

const TITLE_LIMIT = 200
const BULLET_LIMIT = 300

const INK = '1F2933'
const ACCENT = '2F6F8F'
const LINE = 'D5DCE3'

/** In inches, on a page of 13.33 by 7.5. Nothing on it takes a side: a deck may hold slides in both directions. */
const COVER = { x: 1.2, y: 1.6, w: 10.93, h: 2.6 }
const TITLE = { x: 0.7, y: 0.4, w: 11.93, h: 1.15 }
const BODY = { x: 0.7, y: 1.85, w: 11.93, h: 5.2 }

/** In points. English and Arabic never fall below 18 for titles and 10 for text; only Chinese letters need it smaller. */
const COVER_SIZES = [44, 20] as const
const TITLE_SIZES = [30, 12] as const
const BODY_SIZES = [24, 7] as const

/** Everything stands in placeholders, so that a design of the client's own can be laid over the deck. */
const MASTERS: Presentation.SlideMasterProps[] = [
  {
    title: 'Cover',
    background: { color: 'FFFFFF' },
    objects: [
      placeholder('title', 'title', COVER, { align: 'center', valign: 'bottom', bold: true }),
      { rect: { x: 5.92, y: 4.45, w: 1.5, h: 0.06, fill: { color: ACCENT } } },
    ],
  },
  {
    title: 'Content',
    background: { color: 'FFFFFF' },
    objects: [
      { rect: { x: 0, y: 0, w: '100%', h: 0.1, fill: { color: ACCENT } } },
      { rect: { x: 0.8, y: 1.65, w: 11.73, h: 0.015, fill: { color: LINE } } },
      placeholder('title', 'title', TITLE, { valign: 'bottom', bold: true }),
      placeholder('body', 'body', BODY, { valign: 'top' }),
    ],
  },
]

export async function makeDeck({ title, slides, isRtl }: DeckInput): Promise<Uint8Array> {
  const name = line(title || (slides[0]?.title ?? ''), TITLE_LIMIT)
  const texts = [name, ...slides.flatMap((slide) => [slide.title, ...slide.bullets])]
  const direction = documentDirection(texts.join('\n'), isRtl)
  const deck = new Presentation()
  deck.layout = 'LAYOUT_WIDE'
  deck.theme = { headFontFace: 'Calibri', bodyFontFace: 'Calibri' }
  deck.title = name
  // The package signs for whoever is silent.
  Object.assign(deck, { author: '', company: '', subject: '' })
  for (const master of MASTERS) deck.defineSlideMaster(master)

  const cover = deck.addSlide({ masterName: 'Cover' })
  const coverLook = { fontSize: fitting([name], COVER, COVER_SIZES), align: 'center' } as const
  cover.addText([paragraph(name, direction, coverLook)], { placeholder: 'title' })

  for (const slide of slides) {
    const page = deck.addSlide({ masterName: 'Content' })
    const heading = line(slide.title, TITLE_LIMIT)
    const titleLook = { fontSize: fitting([heading], TITLE, TITLE_SIZES) }
    page.addText([paragraph(heading, direction, titleLook)], { placeholder: 'title' })
    if (slide.notes) page.addNotes(xmlSafe(slide.notes))
    if (slide.bullets.length === 0) continue

    const bullets = slide.bullets.map((bullet) => line(bullet, BULLET_LIMIT))
    const fontSize = fitting(bullets, BODY, BODY_SIZES)
    const look = {
      fontSize,
      bullet: { indent: fontSize },
      paraSpaceAfter: fontSize * SPACE_AFTER,
      breakLine: true,
    }
    page.addText(
      bullets.map((bullet) => paragraph(bullet, direction, look)),
      { placeholder: 'body' },
    )
  }
  return (await deck.write({ outputType: 'uint8array', compression: true })) as Uint8Array
}

function placeholder(
  name: string,
  type: 'title' | 'body',
  place: typeof BODY,
  look: Partial<Presentation.PlaceholderProps>,
) {
  return { placeholder: { options: { name, type, ...place, color: INK, ...look }, text: '' } }
}

/** One paragraph: a line break in it would begin another. */
const line = (text: string, limit: number): string =>
  [...xmlSafe(text).replace(/\s+/g, ' ').trim()].slice(0, limit).join('')

/** The size stands with the text: beside a placeholder, the package passes over that of the box. */
function paragraph(
  text: string,
  document: Direction,
  look: Presentation.TextPropsOptions & { fontSize: number },
): Presentation.TextProps {
  const isRtl = directionOf(text, document) === 'rtl'
  return {
    text,
    options: { align: isRtl ? 'right' : 'left', rtlMode: isRtl, lang: isRtl ? 'ar-EG' : 'en-US', ...look },
  }
}

/* How large a text may be is reckoned, not tried: nobody knows the fonts of the machine that will show it. */

const POINTS = 72
const MARGIN = 0.1
const LINE_HEIGHT = 1.22
const SPACE_AFTER = 0.4
const WIDE_LETTER =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}\p{Extended_Pictographic}]/u
const CAPITAL = /\p{Lu}/u

/** The largest size at which these paragraphs stand in the box. */
function fitting(
  paragraphs: string[],
  { w, h }: { w: number; h: number },
  [largest, smallest]: readonly [number, number],
): number {
  const widths = paragraphs.map(widthOf)
  for (let size = largest; size > smallest; size -= 1) {
    const room = (w - 2 * MARGIN) * POINTS - size
    const lines = widths.reduce((sum, width) => sum + Math.max(1, Math.ceil((width * size) / room)), 0)
    const height = lines * size * LINE_HEIGHT + (paragraphs.length - 1) * size * SPACE_AFTER
    if (height <= (h - MARGIN) * POINTS) return size
  }
  return smallest
}

/** In letters as wide as they are high. */
function widthOf(text: string): number {
  let width = 0
  for (const letter of text) width += WIDE_LETTER.test(letter) ? 1 : CAPITAL.test(letter) ? 0.66 : 0.52
  return width
}
