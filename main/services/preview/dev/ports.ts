import { connect } from 'node:net'
import { slots } from '../slots.ts'

/** Where development servers usually listen. */
const SCAN_PORTS = [
  3000, 3001, 3002, 4200, 4321, 5000, 5173, 5174, 5175, 8000, 8080, 8081, 8888, 1420, 19000, 19006, 1234,
  7000, 9000,
]
const MOST = 8

/** The ports on which somebody else listens. */
export async function scanPorts(): Promise<number[]> {
  const open = await Promise.all(SCAN_PORTS.map((port) => probePort(port)))
  return SCAN_PORTS.filter((port, at) => open[at] && port !== slots.site?.server.port).slice(0, MOST)
}

/** Whether somebody listens on a port of this machine. */
export const probePort = (port: number, timeoutMs = 220): Promise<boolean> =>
  new Promise((resolve) => {
    const socket = connect({ port, host: '127.0.0.1', timeout: timeoutMs })
    const end = (isOpen: boolean) => {
      socket.destroy()
      resolve(isOpen)
    }
    socket.on('connect', () => end(true))
    socket.on('timeout', () => end(false))
    socket.on('error', () => end(false))
  })
