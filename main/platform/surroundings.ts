import type { Bounds, Done } from './types.ts'

/** What the desktop has around the window. All of it answers what happened, within seconds, and never throws. */
export interface Surroundings {
  notify(notice: Notice): Promise<Done>
  notificationState(): Promise<'granted' | 'denied' | 'unsupported'>
  /** Fails where there can be no icon at all; `shown` tells whether the desktop has a place for it just now. */
  tray(icon: TrayIcon): Promise<Done<Removable>>
  /** Runs whenever the keys, such as "Ctrl+Alt+K", are pressed, whichever window has the focus. */
  globalShortcut(keys: string, run: () => void): Promise<Done<Removable>>
  clipboard: {
    /** Empty when it holds no text. */
    readText(): Promise<Done<{ text: string }>>
    writeText(text: string): Promise<Done>
    /** Null when it holds no picture. */
    readImage(): Promise<Done<{ png: Buffer | null }>>
  }
  /** The display that holds the window, else the first. A pixel of the picture is one of the screen. */
  captureScreen(): Promise<Done<{ png: Buffer; display: Display }>>
  /** The first is the main one. Empty as long as they aren't known. */
  displays(): Promise<Display[]>
  /** Starts a program by its name or path, detached. `how` says by what means. */
  launch(app: string): Promise<Done<{ how: string }>>
  /** Of the program's own processes, the browser's among them; 0 where they can't be read. */
  processFigures(): Promise<ProcessFigures>
  /** Quits in good order, and starts the program anew behind it. */
  relaunch(): Done
}

export interface Notice {
  title: string
  body: string
  /** Never called where notifications can't be clicked. */
  onClick?(): void
}

export interface TrayIcon {
  /** A picture in a file; null for an empty one. */
  icon: string | null
  tooltip: string
  /** Null is a line between two groups. */
  menu: readonly ({ label: string; run(): void } | null)[]
  onClick(): void
  /** True as soon as something shows the icon, false when nothing does any more. Panels come and go. */
  shown(isShown: boolean): void
}

export interface Removable {
  remove(): void
}

/** Measured as windows are. */
export interface Display {
  bounds: Bounds
  /** Without the panels of the desktop. */
  workArea: Bounds
  /** How many pixels of the screen make one of these, such as 2 on a very fine one. */
  scale: number
}

/** Where a display lies in pixels of the screen. */
export function pixelsOf({ bounds: { x, y, width, height }, scale }: Display): Bounds {
  return {
    x: Math.round(x * scale),
    y: Math.round(y * scale),
    width: Math.round(width * scale),
    height: Math.round(height * scale),
  }
}

export interface ProcessFigures {
  processes: number
  /** Of one processor, so that it may be above 100. */
  cpuPercent: number
  memoryBytes: number
}

const NOTHING = { ok: false, error: 'No desktop is available.' } as const

/** Where there is no desktop. */
export const noSurroundings: Surroundings = {
  notify: async () => NOTHING,
  notificationState: async () => 'unsupported',
  tray: async () => NOTHING,
  globalShortcut: async () => NOTHING,
  clipboard: {
    readText: async () => NOTHING,
    writeText: async () => NOTHING,
    readImage: async () => NOTHING,
  },
  captureScreen: async () => NOTHING,
  displays: async () => [],
  launch: async () => NOTHING,
  processFigures: async () => ({ processes: 0, cpuPercent: 0, memoryBytes: 0 }),
  relaunch: () => NOTHING,
}
