import { type HTMLElement, parse } from 'node-html-parser'

export interface Finding {
  line: number
  says: string
  /** The beginning of the element's tag. */
  tag: string
}

interface Rule {
  says: string
  finds(page: HTMLElement): HTMLElement[]
}

const has = (element: HTMLElement, ...names: string[]): boolean =>
  names.some((name) => element.getAttribute(name)?.trim())

/** Whether a screen reader has something to say for a button or a link. */
const isNamed = (element: HTMLElement): boolean =>
  element.text.replace(/&nbsp;/g, '').trim() !== '' ||
  has(element, 'aria-label', 'aria-labelledby', 'title') ||
  element
    .querySelectorAll('img, svg')
    .some((picture) => has(picture, 'alt', 'aria-label') || picture.querySelector('title'))

const UNLABELLED = /^(?:hidden|submit|reset|button|image)$/i

const isLabelled = (field: HTMLElement, page: HTMLElement): boolean =>
  has(field, 'aria-label', 'aria-labelledby', 'title') ||
  field.closest('label') !== null ||
  page.querySelectorAll('label').some((label) => field.id && label.getAttribute('for') === field.id)

/** Of a whole page; a part of one has none of these. */
const PAGE_RULES: readonly Rule[] = [
  {
    says: 'the page names no language (lang)',
    finds: (page) => page.querySelectorAll('html').filter((html) => !has(html, 'lang')),
  },
  {
    says: 'the page has no title',
    finds: (page) => (page.querySelector('head title')?.text.trim() ? [] : page.querySelectorAll('html')),
  },
  {
    says: 'the page has no viewport for small screens',
    finds: (page) => (page.querySelector('meta[name=viewport]') ? [] : page.querySelectorAll('html')),
  },
]

const RULES: readonly Rule[] = [
  ...PAGE_RULES,
  {
    says: 'the viewport keeps people from zooming',
    finds: (page) =>
      page
        .querySelectorAll('meta[name=viewport]')
        .filter((meta) =>
          /user-scalable\s*=\s*(?:no|0)|maximum-scale\s*=\s*1(?:\.0*)?\b/i.test(
            meta.getAttribute('content') ?? '',
          ),
        ),
  },
  {
    says: 'a picture without alternative text (alt)',
    // An empty text says that a picture is decoration.
    finds: (page) =>
      page
        .querySelectorAll('img, input[type=image]')
        .filter(
          (picture) =>
            picture.getAttribute('alt') === undefined &&
            !has(picture, 'aria-label', 'aria-labelledby', 'role'),
        ),
  },
  {
    says: 'a field without a label',
    finds: (page) =>
      page
        .querySelectorAll('input, select, textarea')
        .filter((field) => !UNLABELLED.test(field.getAttribute('type') ?? '') && !isLabelled(field, page)),
  },
  {
    says: 'a button without a name',
    finds: (page) => page.querySelectorAll('button').filter((button) => !isNamed(button)),
  },
  {
    says: 'a link without a name',
    finds: (page) => page.querySelectorAll('a[href]').filter((link) => !isNamed(link)),
  },
  {
    says: 'a heading that leaves out a level',
    finds: (page) => {
      const headings = page.querySelectorAll('h1, h2, h3, h4, h5, h6')
      const level = (heading: HTMLElement | undefined) => Number(heading?.rawTagName.slice(1) ?? 0)
      return headings.filter((heading, at) => level(heading) > level(headings[at - 1]) + 1 && at > 0)
    },
  },
]

/** What can be said of a page by its markup alone, in the order of the lines. */
export function checkMarkup(html: string): Finding[] {
  const page = parse(html)
  return RULES.flatMap(({ says, finds }) =>
    finds(page)
      .filter((element) => !element.closest('[hidden], [aria-hidden=true]'))
      .map((element) => {
        const [start] = element.range
        const tag = html.slice(start, html.indexOf('>', start) + 1).replace(/\s+/g, ' ')
        return { line: html.slice(0, start).split('\n').length, says, tag: tag.slice(0, 120) }
      }),
  ).sort((a, b) => a.line - b.line)
}
