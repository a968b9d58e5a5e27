import { request } from './member.ts'

/** The control API and the phone remote. */
export const SERVERS = {
  apiServerGet: request<() => unknown>('plm:apiServer:get'),
  apiServerSet: request<(patch: unknown) => unknown>('plm:apiServer:set'),
  remoteGet: request<() => unknown>('plm:remote:get'),
  remoteSet: request<(patch: unknown) => unknown>('plm:remote:set'),
}
