import { create } from 'zustand'
import type { SessionRecord } from '../../../shared/session.ts'

/** What is being written. It has a store of its own, so that a typed letter asks nobody else to look. */
export interface Draft {
  text: string
  /** Data addresses. */
  images: string[]
  /** The text whose menu has been closed, or that is complete as it stands. The next letter opens one again. */
  closedFor: string | null
  /** The last text that was handed over by another part of the page. */
  takenSeq: number
  /** What waits unsent in the other conversations, by their keys. */
  elsewhere: ReadonlyMap<string, Unsent>
}

interface Unsent {
  text: string
  images: string[]
  /** On what the agent has made. */
  comments: string[]
}

const NOTHING: Unsent = { text: '', images: [], comments: [] }

export const useDraft = create<Draft>(() => ({
  text: '',
  images: [],
  closedFor: null,
  takenSeq: 0,
  elsewhere: new Map(),
}))

export const setDraftText = (text: string): void => useDraft.setState({ text, closedFor: null })

/** Puts in a text that needs no menu any more. */
export const fillDraft = (text: string): void => useDraft.setState({ text, closedFor: text })

export const closeDraftMenu = (): void => useDraft.setState(({ text }) => ({ closedFor: text }))

export const removeDraftImage = (at: number): void =>
  useDraft.setState(({ images }) => ({ images: images.filter((_, index) => index !== at) }))

/** Puts more behind what is written already. */
export const appendToDraft = (text: string, separator: string): void =>
  useDraft.setState((draft) => {
    const before = draft.text.trimEnd()
    return { text: before ? before + separator + text : text }
  })

/** Empties the field and gives back what it held. Without `images`, these stay. */
export function takeDraft({ images }: { images: boolean }): Pick<Draft, 'text' | 'images'> {
  const draft = useDraft.getState()
  useDraft.setState({ text: '', images: images ? [] : draft.images })
  return { text: draft.text, images: images ? draft.images : [] }
}

/** For what could not be sent. What was written since stands below it. */
export const returnDraft = (unsent: Pick<Draft, 'text' | 'images'>): void =>
  useDraft.setState(({ text, images }) => ({
    text: text ? `${unsent.text}\n${text}` : unsent.text,
    images: [...unsent.images, ...images],
  }))

/**
 * Leaves what is unsent with its conversation, and takes up what waits in the one that opens. Gives back the comments
 * that wait there.
 */
export function changeDraft(left: SessionRecord | null, comments: string[], opened: SessionRecord): string[] {
  const { text, images, elsewhere } = useDraft.getState()
  const all = new Map(elsewhere).set(keyOf(left), { text, images, comments: isEmpty(left) ? [] : comments })
  const waiting = all.get(keyOf(opened)) ?? NOTHING
  useDraft.setState({ text: waiting.text, images: waiting.images, elsewhere: all })
  return waiting.comments
}

/** For a conversation that is deleted. */
export const forgetDraft = (id: string): void =>
  useDraft.setState(({ elsewhere }) => ({ elsewhere: new Map([...elsewhere].filter(([key]) => key !== id)) }))

const isEmpty = (session: SessionRecord | null): boolean => !session?.messages.length

/** Nobody can come back to an empty conversation: its first message waits for the next one that is empty. */
const keyOf = (session: SessionRecord | null): string => (session && !isEmpty(session) ? session.id : 'new')
