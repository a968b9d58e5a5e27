// Of two packages for the desktop's own protocols, what we use. The first has types for little of it,
// the other none.

declare module '@homebridge/dbus-native' {
  import type { EventEmitter } from 'node:events'
  import type { Socket } from 'node:net'

  // A method call as invoke takes it. Signature and body belong together: bus.ts leaves out both
  // for a call without arguments.
  export interface BusMessage {
    destination: string
    path: string
    interface: string
    member: string
    signature?: string
    body?: unknown[]
  }

  /** By the names of its members, each with its signature: methods with what goes in and what comes out. */
  export interface BusInterface {
    name: string
    methods: Record<string, [takes: string, gives: string]>
    properties: Record<string, string>
    signals: Record<string, [gives: string]>
  }

  // Works by callbacks, with the error first and null on success. exportInterface and sendSignal
  // take no callback, so their callers hear of no outcome.
  export interface BusClient {
    connection: EventEmitter
    /** Emits under the name that `mangle` makes of path, interface and member. */
    signals: EventEmitter
    /**
     * Gives the event name for signals.on. Listening takes addMatch too, which asks the bus to
     * deliver such signals in the first place.
     */
    mangle(path: string, interfaceName: string, member: string): string
    invoke(message: BusMessage, answer: (error: BusError | null, ...values: unknown[]) => void): void
    addMatch(rule: string, answer: (error: BusError | null) => void): void
    requestName(name: string, flags: number, answer: (error: BusError | null) => void): void
    releaseName(name: string, answer: (error: BusError | null) => void): void
    exportInterface(members: object, path: string, description: BusInterface): void
    sendSignal(path: string, interfaceName: string, name: string, signature: string, values: unknown[]): void
  }

  export interface BusError {
    name?: string
    message: string
  }

  export function createClient(options: { stream: Socket }): BusClient
}

declare module 'x11' {
  // Returning true marks an error as dealt with, so callbacks return it even after they have
  // passed the error on.
  type Answer<Value> = (error: Error | null, value: Value) => boolean

  export interface Event {
    name: string
    wid: number
    keycode?: number
    /**
     * Tells a repeated key from a new press: x11.ts ignores a press with the same time as the
     * release before it.
     */
    time?: number
  }

  export interface Client {
    on(event: 'event', listener: (event: Event) => void): void
    on(event: 'error', listener: (error: Error) => void): void
    on(event: 'end', listener: () => void): void
    InternAtom(onlyIfExists: boolean, name: string, answer: Answer<number>): void
    /**
     * Offset and length count units of four bytes, so a length of 10,000 reads at most 40,000
     * bytes. With 0 for remove, the property stays.
     */
    GetProperty(
      remove: 0 | 1,
      window: number,
      property: number,
      type: number,
      offset: number,
      length: number,
      answer: Answer<{ data: Buffer }>,
    ): void
    /**
     * Narrowed to the one use: mode 0 replaces the old value, and each number is written as 32
     * bits.
     */
    ChangeProperty(
      mode: 0,
      window: number,
      property: number,
      type: number,
      bits: 32,
      values: number[],
      answer: Answer<void>,
    ): void
    MapWindow(window: number, answer: Answer<void>): void
    UnmapWindow(window: number, answer: Answer<void>): void
    SendEvent(to: number, propagate: boolean, mask: number, event: object, answer: Answer<void>): void
    /**
     * The modifiers must match exactly, which is why x11.ts grabs a key once for each state of the
     * lock keys.
     */
    GrabKey(
      window: number,
      ownerEvents: 0 | 1,
      modifiers: number,
      keycode: number,
      pointerMode: 1,
      keyboardMode: 1,
      answer: Answer<void>,
    ): void
    /**
     * Takes the keycode before the modifiers, the reverse of GrabKey. Both are numbers, so the
     * compiler won't notice a swap.
     */
    UngrabKey(window: number, keycode: number, modifiers: number, answer: Answer<void>): void
    /** The symbols of each key, from the first one on. */
    GetKeyboardMapping(first: number, count: number, answer: Answer<number[][]>): void
    GetImage(
      format: 2,
      drawable: number,
      x: number,
      y: number,
      width: number,
      height: number,
      planes: number,
      answer: Answer<{ data: Buffer }>,
    ): void
  }

  export interface Server {
    client: Client
    screen: { root: number }[]
    /**
     * Both ends are included: a range from 8 to 255 is 255 - 8 + 1 = 248 keys.
     */
    min_keycode: number
    max_keycode: number
  }

  // Bit masks, to be joined with "|".
  export const eventMask: { SubstructureNotify: number; SubstructureRedirect: number }
  export function createClient(connected: (error: Error | undefined, server: Server) => void): Client
}
