import type { DevStatus } from '../../../../shared/workspace/preview.ts'
import { isRunning, list, tail } from '../../processes/background.ts'
import { localUrls } from '../../processes/urls.ts'
import { slots } from '../slots.ts'

const MOST = 6
/** Where a server names its address: among the last that it has said. */
const URL_CHARS = 8000

/** The servers that commands of the agent have started, by the addresses that they name. */
export function agentServers(): DevStatus['agentSources'] {
  const seen = new Set([plain(slots.site?.url ?? '')])
  return list()
    .filter(isRunning)
    .flatMap(({ id, cwd, command }) =>
      localUrls(tail(id, URL_CHARS) ?? '').map((url) => ({ url, cwd, id, command })),
    )
    .filter(({ url }) => {
      const isNew = /^https?:\/\/(localhost|127\.0\.0\.1)([:/]|$)/i.test(url) && !seen.has(plain(url))
      seen.add(plain(url))
      return isNew
    })
    .slice(0, MOST)
}

const plain = (url: string): string => url.replace(/\/+$/, '')
