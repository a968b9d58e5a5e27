import type { Log, Platform } from './types.ts'

/** The desktop: a browser that draws the window, and the system's own dialogs, folders and keystore. */
export declare function createDesktopPlatform(log: Log): Platform
