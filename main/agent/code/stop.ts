import { withTimeout } from '../../../shared/base/async.ts'
import { endAllPeers } from '../rpc/peer.ts'
import { debugStop } from './debug/session.ts'
import { endCodeThread } from './index/client.ts'

const LIMIT_MS = 2500

/** For the end of the program: what looks into the user's code, and the programs that it has started, end with it. */
export async function stopCode(): Promise<void> {
  const ends = [endCodeThread(), debugStop('the program was closed'), endAllPeers()]
  await withTimeout(Promise.all(ends), LIMIT_MS, 'LATE').catch(() => {})
}
