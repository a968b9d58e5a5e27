import type { ApiServerPatch, ApiServerStatus } from '../remote.ts'
import { request } from './member.ts'

/** The control API and the phone remote. */
export const SERVERS = {
  apiServerGet: request<() => ApiServerStatus>('plm:apiServer:get'),
  apiServerSet: request<(patch: ApiServerPatch) => ApiServerStatus>('plm:apiServer:set'),
  remoteGet: request<() => unknown>('plm:remote:get'),
  remoteSet: request<(patch: unknown) => unknown>('plm:remote:set'),
}
