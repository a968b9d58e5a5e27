/*
 * Draws the terminal in a strip as high as the store says, and turns a drag on its upper edge into
 * new heights. A press starts listening for moves, each move writes a height to the store, and the
 * store redraws the strip.
 */
import type { ComponentType, PointerEvent } from 'react'
import { useAppStore } from '../../store/appStore.ts'
import { SurfaceErrorBoundary } from './SurfaceErrorBoundary.tsx'

/** The terminal below the work. Its upper edge can be dragged. */
export function TerminalStrip({ terminal: Terminal }: { terminal: ComponentType }) {
  const open = useAppStore((s) => s.terminalOpen)
  const height = useAppStore((s) => s.termHeight)
  const setTermHeight = useAppStore((s) => s.setTermHeight)
  // This comes after the hooks, since React needs the same hooks in the same order at every draw.
  if (!open) return null

  const drag = (press: PointerEvent<HTMLDivElement>) => {
    if (press.button !== 0) return
    // React clears currentTarget when the handler ends, but the listener that cleans up needs the
    // element later.
    const handle = press.currentTarget
    // Both height and press are those of the moment of pressing, so each move counts from the
    // start and not from the last move. With a height of 200 and a press at 500, a pointer at 460
    // gives 240.
    const move = ({ clientY }: { clientY: number }) => setTermHeight(height + press.clientY - clientY)
    // Capture keeps the moves coming when the pointer leaves the narrow edge. Release and cancel
    // both end it, so one listener for its loss is enough to clean up.
    handle.setPointerCapture(press.pointerId)
    handle.addEventListener('pointermove', move)
    handle.addEventListener('lostpointercapture', () => handle.removeEventListener('pointermove', move), {
      once: true,
    })
  }
  return (
    <div className="term-strip" style={{ height }}>
      <div className="term-handle" onPointerDown={drag} />
      <SurfaceErrorBoundary surface="terminal">
        <Terminal />
      </SurfaceErrorBoundary>
    </div>
  )
}
