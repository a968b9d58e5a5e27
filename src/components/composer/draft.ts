import { create } from 'zustand'

/** What is being written. It outlives the chat column, which can be folded away. */
export interface Draft {
  text: string
  /** Data addresses. */
  images: string[]
  /** The last text that was handed over by another part of the page. */
  takenSeq: number
}

export const useDraft = create<Draft>(() => ({ text: '', images: [], takenSeq: 0 }))

export const setDraftText = (text: string): void => useDraft.setState({ text })

export const removeDraftImage = (at: number): void =>
  useDraft.setState(({ images }) => ({ images: images.filter((_, index) => index !== at) }))

/** Puts more behind what is written already. */
export const appendToDraft = (text: string, separator: string): void =>
  useDraft.setState((draft) => {
    const before = draft.text.trimEnd()
    return { text: before ? before + separator + text : text }
  })
