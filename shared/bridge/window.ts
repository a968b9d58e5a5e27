/*
 * Declares the typed calls for the window buttons, the folder dialog, external links and logging.
 */
import { request } from './member.ts'

export const WINDOW = {
  win: request<(action: 'min' | 'max' | 'close') => boolean>('plm:win'),
  openFolderDialog: request<() => string | null>('plm:dialog:openFolder'),
  openExternal: request<(url: string) => boolean>('plm:openExternal'),
  log: request<(level: number, message: unknown) => true>('plm:log'),
}
