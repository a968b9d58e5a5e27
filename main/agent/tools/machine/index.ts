import type { ToolExecutor } from '../../toolkit/context.ts'
import { archiveCreate, archiveExtract } from './archive.ts'
import { envInstall } from './envInstall.ts'
import { envProbe } from './envProbe.ts'
import { portProbe } from './ports.ts'
import { networkInfo, sysInfo } from './systemInfo.ts'

/** What the machine is, and what can be had on it: figures, ports, programs, archives. */
export const machineTools: Record<string, ToolExecutor> = {
  archive_create: archiveCreate,
  archive_extract: archiveExtract,
  env_install: envInstall,
  env_probe: envProbe,
  network_info: networkInfo,
  port_probe: portProbe,
  sys_info: sysInfo,
}
