import { useState } from 'react'
import { useWindowEvent } from '../../../lib/windowEvents.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { CHAT_WIDTH_KEY } from '../../../store/state/view.ts'
import { fitPanelWidth, maxPanelWidth } from './panelWidth.ts'

/** The store keeps no wider column than this. A wider one is the panel's own affair. */
const STORE_MAX = 720

/** The width of the panel, as far as the window has room for it. */
export function useChatWidth(): { width: number; windowWidth: number; setWidth: (width: number) => void } {
  const narrow = useAppStore((s) => s.chatWidth)
  const [wide, setWide] = useState(storedWideWidth)
  const [windowWidth, setWindowWidth] = useState(innerWidth)
  const wanted = wide ?? narrow

  function setWidth(width: number): void {
    const fitting = fitPanelWidth(width, innerWidth)
    useAppStore.getState().setChatWidth(fitting)
    setWide(fitting > STORE_MAX ? fitting : null)
    if (fitting > STORE_MAX) keepWideWidth(fitting)
  }

  // The shell says so after every change of the window's size.
  useWindowEvent('varova:chat-reclamp', () => {
    setWindowWidth(innerWidth)
    if (wanted > maxPanelWidth(innerWidth)) setWidth(wanted)
  })

  return { width: fitPanelWidth(wanted, windowWidth), windowWidth, setWidth }
}

function storedWideWidth(): number | null {
  try {
    const width = Number(localStorage.getItem(CHAT_WIDTH_KEY))
    return width > STORE_MAX && Number.isFinite(width) ? fitPanelWidth(width, innerWidth) : null
  } catch {
    return null
  }
}

function keepWideWidth(width: number): void {
  try {
    localStorage.setItem(CHAT_WIDTH_KEY, String(width))
  } catch {
    // It lasts until the next reload, then.
  }
}
