import type { ReactNode } from 'react'
import { classes } from '../../ui/classes.ts'
import { DEVICES, type Device } from './devices.ts'

/** A device without a width of its own still has to end somewhere. */
const FRAME_WIDTH = 420

/**
 * The column that the page stands in, with the outline of a device when it `isDrawn`. Its elements stay the same either
 * way: a page that is moved in the document loses its state.
 */
export function DeviceFrame({
  device,
  isDrawn,
  children,
}: {
  device: Device
  isDrawn: boolean
  children: ReactNode
}) {
  const width = DEVICES[device].width ?? (isDrawn ? FRAME_WIDTH : undefined)
  return (
    <div
      className={classes('device', isDrawn && 'is-drawn', width !== undefined && 'is-narrow')}
      style={{ maxInlineSize: width }}
    >
      <div className="device-screen">{children}</div>
    </div>
  )
}
