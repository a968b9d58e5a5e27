/*
 * Gathers the state of the preview panel into one object that its parts share. Address, status and
 * stored error come from the store, which a poll keeps fresh; view, device, console and dismissals
 * live here and end with the panel. Events from the bridge fill the console, reload the page or
 * move it to a server that has become ready. The phase is derived from all of this at each render,
 * and decides in turn whether news from the agent may show.
 */
import { type RefObject, useEffect, useRef, useState } from 'react'
import { readField } from '../../../shared/settings/field.ts'
import { fields } from '../../../shared/settings/fields.ts'
import type { PreviewEvent, PreviewStatus, PreviewTarget } from '../../../shared/workspace/preview.ts'
import { useField } from '../../hooks/useField.ts'
import { usePoll } from '../../hooks/usePoll.ts'
import type { PreviewError } from '../../lib/devLog.ts'
import { isTyping } from '../../lib/typing.ts'
import { useAppStore } from '../../store/appStore.ts'
import { bridgeSubscribe } from '../../store/bridge.ts'
import { errorToShow, type PreviewPhase, previewPhase } from './state.ts'
import { useAgentPreview } from './useAgentPreview.ts'
import { type Targets, useTargets } from './useTargets.ts'
import { createConsole, type PreviewConsole } from './viewport/consoleRows.ts'
import type { Device } from './viewport/devices.ts'
import { type Page, usePage } from './viewport/usePage.ts'

export type PreviewView = 'preview' | 'browser'

/** What the parts of the panel share. All of it is gone when the panel closes. */
export interface Preview {
  root: RefObject<HTMLElement | null>
  addressField: RefObject<HTMLInputElement | null>
  view: PreviewView
  setView(view: PreviewView): void
  url: string
  status: PreviewStatus | null
  phase: PreviewPhase
  error: PreviewError | null
  dismissError(): void
  page: Page
  device: Device
  setDevice(device: Device): void
  log: PreviewConsole
  isConsoleOpen: boolean
  setConsoleOpen(open: boolean): void
  targets: Targets
  start(target: PreviewTarget): void
  go(address: string): void
  /** What the agent has built last, while that is news. */
  news: { offer: PreviewTarget | null; dismiss(): void } | null
}

/**
 * Milliseconds between two looks at the status of the servers.
 */
const POLL_MS = 5000
/** The panel is still being drawn when it is asked to come forward. */
const FOCUS_MS = 30

export function usePreview(): Preview {
  const url = useAppStore((s) => s.previewUrl)
  const status = useAppStore((s) => s.previewStatus)
  const storedError = useAppStore((s) => s.previewError)
  const { refreshPreviewStatus, startDevPreview, startStaticPreview, navigatePreview, dismissPreviewError } =
    useAppStore.getState()
  const root = useRef<HTMLElement>(null)
  const addressField = useRef<HTMLInputElement>(null)
  const [view, setView] = useState<PreviewView>('preview')
  const [device, setDevice] = useState<Device>('full')
  // The function is passed, not called, so React runs it for the first render only and the console
  // keeps its rows from then on.
  const [log] = useState(createConsole)
  const [startsWithConsole] = useField(fields.previewConsole)
  // The setting gives only the first value. Later the address bar changes both, each by its own
  // call.
  const [isConsoleOpen, setConsoleOpen] = useState(startsWithConsole)
  const [dismissedRun, setDismissedRun] = useState<string | null>(null)
  const page = usePage(url, log)
  const targets = useTargets()
  usePoll(refreshPreviewStatus, POLL_MS)

  // A target that is neither a development server nor has a folder starts nothing.
  function start({ kind, dir, runtime }: PreviewTarget): void {
    if (kind === 'dev') void startDevPreview(runtime)
    else if (dir) void startStaticPreview(dir)
  }
  // Faults of the page being left must go first, or its failure would keep the phase at error for
  // the new address.
  function go(address: string): void {
    page.forgetFaults()
    navigatePreview(address)
  }
  function bringForward(): void {
    setView('preview')
    setTimeout(() => {
      // Nobody is interrupted in the middle of a word.
      if (!isTyping(document.activeElement)) root.current?.focus({ preventScroll: true })
    }, FOCUS_MS)
  }
  // A change in the files reloads the page only if the setting allows it, read from the store as
  // the event arrives. A server's event counts when it is ready and has an address; other states
  // reach the panel through the status.
  usePreviewEvents((event) => {
    if (event.kind === 'log') return log.add(event.level, event.text)
    if (event.kind === 'watch') {
      if (readField(fields.autoRefresh, useAppStore.getState().settings)) page.reloadSoon()
    } else if (event.state === 'ready' && event.url) {
      go(event.url)
      bringForward()
    }
  })
  const { isNews, offer, dismiss } = useAgentPreview(start, bringForward)

  // A new start, and a new failure, are told again.
  const devRun = `${status?.dev.startedAt} ${status?.dev.state}`
  // The stored error is passed as it is, before `errorToShow`, so a failed start that was
  // dismissed still leaves the phase at error as long as no static server runs.
  const phase = previewPhase({ status, url, error: storedError, page })
  return {
    root,
    addressField,
    view,
    setView,
    url,
    status,
    phase,
    error: errorToShow(storedError, status?.dev, dismissedRun === devRun),
    // Two sources can feed the error, so both are silenced: the store's is cleared, and a failed
    // start is remembered by its run. If `startedAt` goes from 100 to 200 and that start fails
    // too, "200 error" no longer matches "100 error" and the message returns.
    dismissError() {
      dismissPreviewError()
      setDismissedRun(devRun)
    },
    page,
    device,
    setDevice,
    log,
    isConsoleOpen,
    setConsoleOpen,
    targets,
    start,
    go,
    news: isNews && phase !== 'error' && phase !== 'loading' ? { offer, dismiss } : null,
  }
}

/**
 * Subscribes once, yet calls the newest `hear`. Called directly, the first one would go on using
 * the page and the functions of the first render.
 */
function usePreviewEvents(hear: (event: PreviewEvent) => void): void {
  const latest = useRef(hear)
  // Without a dependency list this runs after each render. It stands before the subscription, so
  // the ref is current when events begin.
  useEffect(() => {
    latest.current = hear
  })
  useEffect(() => bridgeSubscribe('onPreviewEvent', (event) => latest.current(event)), [])
}
