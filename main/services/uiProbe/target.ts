import { stat } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { isBlockedProbeHost, isOwnServer } from '../net/address.ts'
import { lookUpAll } from '../net/judgedLookup.ts'
import { isHtml } from '../preview/fileTypes.ts'

/** Who asks for a look at a page. */
export interface Asker {
  workspace: string
  fullAccess: boolean
  lookUp?: (host: string) => Promise<{ address: string }[]>
}

/** The address of what a model names: an address, a page in a file, or a folder that holds one. Null when there is none. */
export async function resolveTarget(raw: string, asker: Asker): Promise<string | null> {
  const target = raw.trim()
  if (target === '') return null
  if (/^https?:\/\//i.test(target)) return safePreviewUrl(target, asker)
  const path = resolve(asker.workspace, target)
  const page = (await kindOf(path)) === 'folder' ? join(path, 'index.html') : path
  return isHtml(page) && (await kindOf(page)) === 'file' ? pathToFileURL(page).href : null
}

async function kindOf(path: string): Promise<'file' | 'folder' | null> {
  const found = await stat(path).catch(() => null)
  if (found?.isDirectory()) return 'folder'
  return found?.isFile() ? 'file' : null
}

/** What the user builds runs on this machine. The rest of its network is nobody's business without full access. */
async function safePreviewUrl(
  address: string,
  { fullAccess, lookUp = lookUpAll }: Asker,
): Promise<string | null> {
  if (!URL.canParse(address)) return null
  const { hostname, href } = new URL(address)
  if (fullAccess || isOwnServer(hostname)) return href
  if (isBlockedProbeHost(hostname)) return null
  // What can't be looked up has no address to hide, and the browser will say so.
  const addresses = await lookUp(hostname.replace(/^\[|\]$/g, '')).catch(() => [])
  return addresses.some((each) => isBlockedProbeHost(each.address)) ? null : href
}
