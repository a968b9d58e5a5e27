import { create } from 'zustand'

export type ToastSeverity = 'info' | 'success' | 'warn' | 'error'

export interface ToastItem {
  id: number
  severity: ToastSeverity
  title: string
  actionLabel?: string
  onAction?: () => void
  /** In milliseconds. */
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

export function showToast({
  severity = 'info',
  duration = severity === 'error' ? 7000 : 4000,
  ...toast
}: Pick<ToastItem, 'title'> & Partial<Omit<ToastItem, 'id' | 'exiting'>>): void {
  lastId += 1
  const item: ToastItem = { ...toast, id: lastId, severity, duration, exiting: false }
  setToasts((toasts) => [...toasts, item].slice(-TOAST_LIMIT))
}

export function dismissToast(id: number): void {
  if (!useToasts.getState().some((toast) => toast.id === id && !toast.exiting)) return
  setToasts((toasts) => toasts.map((toast) => (toast.id === id ? { ...toast, exiting: true } : toast)))
  setTimeout(() => setToasts((toasts) => toasts.filter((toast) => toast.id !== id)), TOAST_EXIT_MS)
}
