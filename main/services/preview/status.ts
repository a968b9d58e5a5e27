import type { PreviewStatus } from '../../../shared/workspace/preview.ts'
import { scanPorts } from './dev/ports.ts'
import { devStatus } from './dev/server.ts'
import { staticStatus } from './static/server.ts'

/** What the page asks for every few seconds. It starts no process. */
export const previewStatus = async (): Promise<PreviewStatus> => ({
  ports: await scanPorts(),
  dev: devStatus(),
  static: staticStatus(),
})
