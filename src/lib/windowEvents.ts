import { useEffect, useRef } from 'react'

/** What screens ask of each other over the window, with what they send along. */
interface WindowEventDetails {
  'varova:open-search': undefined
  'varova:toggle-files': undefined
  /** The user wants to write in the chat. */
  'varova:focus-composer': undefined
  /** The settings shall show this section. On its page already, they scroll to the card of that name (`data-card`). */
  'varova:open-settings': { section?: string } | undefined
  /** The file tree shall show a field for a new entry in this folder. */
  'varova:files-create': { mode: 'file' | 'dir'; dir: string }
  /** The file tree shall open up to this path and mark it. */
  'varova:files-reveal': { path: string }
  /** The window has another size: the chat column may have become too wide. */
  'varova:chat-reclamp': undefined
  /** A conversation is being read, and has been. */
  'varova:session-loading': undefined
  'varova:session-loaded': undefined
}

type Name = keyof WindowEventDetails
type Rest<N extends Name> = WindowEventDetails[N] extends undefined ? [] : [detail: WindowEventDetails[N]]

export function sendWindowEvent<N extends Name>(name: N, ...[detail]: Rest<N>): void {
  dispatchEvent(new CustomEvent(name, { detail }))
}

/** Said to a surface that is only just being opened. */
let left: { name: Name; detail: unknown } | undefined

/** For a surface that opens with it: it hears of it as soon as it listens. */
export function leaveWindowEvent<N extends Name>(name: N, ...[detail]: Rest<N>): void {
  left = { name, detail }
}

/** Gives back the function that ends it. */
export function hearWindowEvent<N extends Name>(
  name: N,
  hear: (detail: WindowEventDetails[N]) => void,
): () => void {
  const listener = (event: Event) => hear((event as CustomEvent<WindowEventDetails[N]>).detail)
  addEventListener(name, listener)
  if (left?.name === name) {
    const { detail } = left
    left = undefined
    sendWindowEvent(name, ...([detail] as Rest<N>))
  }
  return () => removeEventListener(name, listener)
}

export function useWindowEvent<N extends Name>(name: N, hear: (detail: WindowEventDetails[N]) => void): void {
  const latest = useRef(hear)
  useEffect(() => {
    latest.current = hear
  })
  useEffect(() => hearWindowEvent(name, (detail) => latest.current(detail)), [name])
}
