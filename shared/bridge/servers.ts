import type { ApiServerPatch, ApiServerStatus, RemotePatch, RemoteStatus } from '../remote.ts'
import { request } from './member.ts'

/** The control API and the phone remote. */
export const SERVERS = {
  apiServerGet: request<() => ApiServerStatus>('plm:apiServer:get'),
  apiServerSet: request<(patch: ApiServerPatch) => ApiServerStatus>('plm:apiServer:set'),
  remoteGet: request<() => RemoteStatus>('plm:remote:get'),
  remoteSet: request<(patch: RemotePatch) => RemoteStatus>('plm:remote:set'),
}
