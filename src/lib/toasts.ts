import { create } from 'zustand'

export type ToastSeverity = 'info' | 'success' | 'warn' | 'error'

export interface ToastItem {
  id: number
  severity: ToastSeverity
  title: string
  actionLabel?: string
  onAction?: () => void
  /** In milliseconds; without end for one that stays until it is dismissed. */
  duration: number
  /** Leaving: it plays its last animation. */
  exiting: boolean
}

const TOAST_LIMIT = 4
const TOAST_EXIT_MS = 150

/** The toasts on screen, oldest first. */
export const useToasts = create<readonly ToastItem[]>(() => [])
const setToasts = (change: (toasts: readonly ToastItem[]) => readonly ToastItem[]) =>
  useToasts.setState(change, true)

let lastId = 0

type Toast = Pick<ToastItem, 'title'> & Partial<Omit<ToastItem, 'id' | 'exiting'>>

export function showToast(toast: Toast): void {
  add(toast)
}

/** Shows a toast that stays until the user dismisses it or the returned function is called. */
export function showLastingToast(toast: Omit<Toast, 'duration'>): () => void {
  const id = add({ ...toast, duration: Number.POSITIVE_INFINITY })
  return () => dismissToast(id)
}

function add({ severity = 'info', duration = severity === 'error' ? 7000 : 4000, ...toast }: Toast): number {
  lastId += 1
  const item: ToastItem = { ...toast, id: lastId, severity, duration, exiting: false }
  setToasts((toasts) => {
    const passing = toasts.filter((each) => each.duration !== Number.POSITIVE_INFINITY)
    const pushedOut = passing.slice(0, Math.max(0, toasts.length + 1 - TOAST_LIMIT))
    return [...toasts.filter((each) => !pushedOut.includes(each)), item]
  })
  return item.id
}

export function dismissToast(id: number): void {
  if (!useToasts.getState().some((toast) => toast.id === id && !toast.exiting)) return
  setToasts((toasts) => toasts.map((toast) => (toast.id === id ? { ...toast, exiting: true } : toast)))
  setTimeout(() => setToasts((toasts) => toasts.filter((toast) => toast.id !== id)), TOAST_EXIT_MS)
}
