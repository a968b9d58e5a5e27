import type { LookupAddress } from 'node:dns'
import { lookup as lookUpInSystem } from 'node:dns/promises'
import type { LookupFunction } from 'node:net'
import { isRecord } from '../../../shared/base/isRecord.ts'

/** All addresses behind a name. */
export type LookUp = (host: string) => Promise<LookupAddress[]>

export const lookUpAll: LookUp = (host) => lookUpInSystem(host, { all: true })

const REFUSED = 'ERR_REFUSED_ADDRESS'

/** Whether a request has failed because its host leads to an address that the rule refuses. */
export const isRefusedAddress = (error: unknown): boolean =>
  isRecord(error) && isRecord(error.cause) && error.cause.code === REFUSED

/**
 * A connection's own look-up. The addresses that were judged are the ones that are used: a name can't lead outside
 * when it's tested and inside when it's reached.
 */
export function judgedLookup(isRefused: (address: string) => boolean, lookUp = lookUpAll): LookupFunction {
  async function judged(host: string): Promise<LookupAddress[]> {
    const addresses = await lookUp(host)
    if (!addresses.some(({ address }) => isRefused(address))) return addresses
    throw Object.assign(new Error(`${host} leads to this machine or its network`), { code: REFUSED })
  }
  return (host, { all }, done) => {
    judged(host).then(
      (addresses) =>
        all ? done(null, addresses) : done(null, addresses[0]?.address ?? '', addresses[0]?.family),
      (error) => done(error, []),
    )
  }
}
