import { cpus, freemem, loadavg, totalmem } from 'node:os'
import type { AppMetrics } from '../../shared/bridge/models.ts'
import { platform } from '../platform/index.ts'

/** What the program takes of the machine, and what the machine has. */
export async function programFigures(): Promise<Omit<AppMetrics, 'tray'>> {
  const { processes, cpuPercent, memoryBytes } = await platform().processFigures()
  const [lastMinute = 0] = loadavg()
  return {
    cpuPercent: Math.round(cpuPercent * 10) / 10,
    memoryMB: megabytes(memoryBytes),
    processes,
    pid: process.pid,
    uptimeSec: Math.round(process.uptime()),
    platform: `${process.platform} ${process.arch}`,
    hostMemTotalMB: megabytes(totalmem()),
    hostMemFreeMB: megabytes(freemem()),
    hostCpuLoad: Math.min(1, lastMinute / Math.max(1, cpus().length)),
  }
}

const megabytes = (bytes: number) => Math.round(bytes / 1024 / 1024)
