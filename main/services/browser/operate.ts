import type { BrowserSession } from './session.ts'

/* What can be done with a page by the numbers of its elements. */

const SNAPSHOT_CAP = 120
const READ_CAP = 14_000

export interface SnapshotRef {
  /** Good until the page changes. */
  i: number
  tag: string
  kind: string
  text: string
  value: string
  href: string | null
}

interface Reply {
  error?: string
  tag?: string
  label?: string
}

export const snapshot = (page: BrowserSession): Promise<SnapshotRef[]> =>
  page.call('listElements', [SNAPSHOT_CAP])

export const readText = (page: BrowserSession): Promise<string> => page.call('readText', [READ_CAP])

/** What was clicked: its tag and what it says. */
export async function clickRef(page: BrowserSession, ref: number): Promise<string> {
  const { tag, label } = await asked(page, 'clickElement', ref)
  return `${tag} "${label}"`
}

/** Makes a field hold this text. Gives its tag. */
export async function typeInto(
  page: BrowserSession,
  ref: number,
  text: string,
  submit: boolean,
): Promise<string> {
  const { tag = 'element' } = await asked(page, 'focusElement', ref)
  if (tag === 'select') {
    await asked(page, 'chooseByRef', ref, text)
    return tag
  }
  if (text !== '') {
    await page.insertText(text)
    await asked(page, 'setValue', ref, text)
  }
  if (submit) await asked(page, 'submitForm', ref)
  return tag
}

async function asked(page: BrowserSession, name: string, ...args: unknown[]): Promise<Reply> {
  const reply = await page.call<Reply>(name, args)
  if (reply.error) throw new Error(reply.error)
  return reply
}
