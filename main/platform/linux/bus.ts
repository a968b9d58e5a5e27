/*
 * Keeps one shared connection to the session bus and wraps its callback client in promises.
 * sessionBus hands out the stored promise, or has openBus find the address, connect and put one
 * question before the bus counts as open. Method calls and requests for a name wait for an answer
 * under a time limit, while listening, signalling and releasing a name return at once. Listeners,
 * served objects and names belong to the client they were made on, so a caller has to set them up
 * again on a new bus.
 */
import { existsSync } from 'node:fs'
import { connect, type Socket } from 'node:net'
import { join } from 'node:path'
import { type BusClient, type BusError, type BusInterface, createClient } from '@homebridge/dbus-native'
import { withTimeout } from '../../../shared/base/async.ts'

const ANSWER_MS = 2500

/** An object on the bus, as one of its interfaces. */
export interface BusObject {
  destination: string
  path: string
  interface: string
}

/** The session bus, over which the programs of a desktop talk. */
export interface Bus {
  /** What the method returns. Rejects when nobody answers in time. */
  call(object: BusObject, member: string, signature?: string, ...values: unknown[]): Promise<unknown[]>
  listen(from: Omit<BusObject, 'destination'>, signal: string, hear: (...values: never[]) => void): void
  /** Offers an object of ours. */
  serve(path: string, description: BusInterface, members: object): void
  signal(from: Omit<BusObject, 'destination'>, signal: string, signature: string, ...values: unknown[]): void
  takeName(name: string): Promise<void>
  releaseName(name: string): void
}

export const THE_BUS: BusObject = {
  destination: 'org.freedesktop.DBus',
  path: '/org/freedesktop/DBus',
  interface: 'org.freedesktop.DBus',
}

let current: Promise<Bus> | null = null

/** One connection serves all. The next caller opens another when it has broken. */
export function sessionBus(): Promise<Bus> {
  // Compares before it clears: a late event from an old connection must not drop the newer one
  // that has taken its place.
  const forget = () => {
    if (current === opened) current = null
  }
  if (current) return current
  const opened = openBus(forget)
  // Forgets a failed opening, so that the next caller tries afresh. Those who already hold the
  // promise still get the rejection.
  opened.catch(forget)
  current = opened
  return opened
}

async function openBus(broken: () => void): Promise<Bus> {
  const client = createClient({ stream: openSocket(busAddress()) })
  client.connection.on('error', broken)
  client.connection.on('end', broken)
  const bus = busOf(client)
  // Proves that somebody answers before the bus is handed out. Silence rejects after ANSWER_MS,
  // and sessionBus then forgets this attempt.
  await bus.call(THE_BUS, 'GetId')
  return bus
}

function busOf(client: BusClient): Bus {
  // Here begin starts the request and gets the callback that settles the promise. Values after the
  // error become an array, and an error without a message is told by its name, or else by what was
  // asked.
  const ask = <T>(what: string, begin: (answer: (error: BusError | null, ...rest: T[]) => void) => void) =>
    withTimeout(
      new Promise<T[]>((resolve, reject) => {
        begin((error, ...values) =>
          error ? reject(new Error(error.message || error.name || `${what} failed`)) : resolve(values),
        )
      }),
      ANSWER_MS,
      `${what}: the desktop does not answer`,
    )

  return {
    // Signature and body go into the message together or not at all, so values given without a
    // signature are not sent.
    call: (object, member, signature, ...body) =>
      ask(member, (answer) =>
        client.invoke({ ...object, member, ...(signature && { signature, body }) }, answer),
      ),
    listen({ path, interface: name }, signal, hear) {
      client.signals.on(client.mangle(path, name, signal), (values) => hear(...((values ?? []) as never[])))
      client.addMatch(`type='signal',path='${path}',interface='${name}',member='${signal}'`, () => {})
    },
    serve: (path, description, members) => client.exportInterface(members, path, description),
    signal: ({ path, interface: name }, signal, signature, ...values) =>
      client.sendSignal(path, name, signal, signature, values),
    async takeName(name) {
      await ask('RequestName', (answer) => client.requestName(name, 0, answer))
    },
    releaseName: (name) => client.releaseName(name, () => {}),
  }
}

/**
 * A named address wins without a look at whether anything is there; the usual socket counts only
 * if it exists.
 */
function busAddress(): string {
  const { DBUS_SESSION_BUS_ADDRESS: named, XDG_RUNTIME_DIR: folder } = process.env
  if (named) return named
  const usual = folder && join(folder, 'bus')
  if (usual && existsSync(usual)) return `unix:path=${usual}`
  throw new Error('There is no session bus.')
}

/** An address such as "unix:path=/run/user/1000/bus,guid=…". Several may be named; the first that we know counts. */
export function openSocket(addresses: string): Socket {
  for (const address of addresses.split(';')) {
    // Splits at the first colon alone, so "unix:path=/a:b" gives "unix" and "path=/a:b". Pairs are
    // split at their first equals sign in the same way, and then "%20" becomes a space.
    const [kind, list = ''] = address.split(/:(.*)/s)
    const {
      path,
      abstract,
      host = 'localhost',
      port,
    } = Object.fromEntries(
      list.split(',').map((pair) => pair.split(/=(.*)/s).map(decodeURIComponent)),
    ) as Record<string, string | undefined>
    if (kind === 'unix' && path) return connect(path)
    // A leading zero byte is how Linux marks an abstract name, which has no file.
    if (kind === 'unix' && abstract) return connect(`\0${abstract}`)
    if (kind === 'tcp' && port) return connect(Number(port), host)
  }
  throw new Error('The address of the session bus is of no kind that we know.')
}
