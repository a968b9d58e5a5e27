import { type LucideIcon, Monitor, Smartphone, Tablet } from 'lucide-react'

/** The widths that a page can be looked at in. The whole one has none. */
export const DEVICES = {
  full: { icon: Monitor, label: 'preview.device.full', width: undefined },
  tablet: { icon: Tablet, label: 'preview.device.tablet', width: 820 },
  mobile: { icon: Smartphone, label: 'preview.device.mobile', width: 400 },
} satisfies Record<string, { icon: LucideIcon; label: string; width: number | undefined }>

export type Device = keyof typeof DEVICES
