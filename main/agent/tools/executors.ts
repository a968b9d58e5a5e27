import { codeTools } from '../code/index.ts'
import { documentTools } from '../documents/index.ts'
import type { ToolExecutor } from '../toolkit/context.ts'
import { webTools } from '../web/index.ts'
import { dataTools } from './data/index.ts'
import { deviceTools } from './device/index.ts'
import { discoveryTools } from './discovery.ts'
import { fileTools } from './files/index.ts'
import { machineTools } from './machine/index.ts'
import { metaTools } from './meta/index.ts'
import { projectTools } from './project/index.ts'
import { shellTools } from './shell/index.ts'

/**
 * What runs behind each name of the catalogue. Every folder of tools exports one record from its
 * `index.ts`; adding a folder is one line here.
 */
export const EXECUTORS: Readonly<Record<string, ToolExecutor>> = {
  ...codeTools,
  ...dataTools,
  ...deviceTools,
  ...discoveryTools,
  ...documentTools,
  ...fileTools,
  ...machineTools,
  ...metaTools,
  ...projectTools,
  ...shellTools,
  ...webTools,
}
