/*
 * Translates between the Debug Adapter Protocol and the inspector of one Node.js program.
 * `debuggedProgram` returns the request handlers by name, and the inspector's events keep the
 * state they share: script addresses, the frames of the present stop and the scopes handed out.
 * `launch` must come first; it opens the inspector, announces `initialized`, and lets the program
 * go once `configurationDone` has arrived. Each reported stop then fills the frames that
 * `stackTrace`, `scopes` and `evaluate` read, until the program resumes.
 */
import type { Debugger } from 'node:inspector'
import { fileURLToPath } from 'node:url'
import type { DebugProtocol } from '@vscode/debugprotocol'
import { setBreakpoints } from './breakpoints.ts'
import { type Inspector, openInspector, startProgram } from './inspector.ts'
import { textOf } from './values.ts'

/** What Node.js puts around the text of a CommonJS file. */
const OF_THE_MODULE = ['exports', 'require', 'module', '__filename', '__dirname']
/**
 * Shorter than the 15 seconds the inspector is given to answer, so a slow expression is stopped
 * before its request is given up.
 */
const EVALUATION_MS = 10_000

interface Listener {
  event(name: string, body?: object): void
  ended(exitCode: number): void
}

/**
 * `never` lets handlers with different arguments share one record; the caller has to cast what it
 * passes.
 */
type Requests = Record<string, (args: never) => Promise<object | undefined>>

/** One JavaScript program under the debugger: what it can be asked, by the names of the Debug Adapter Protocol. */
export function debuggedProgram(tell: Listener): Requests {
  // Set in the course of `launch`; the handlers that use it must not be called before
  // `initialized` is told.
  let inspector: Inspector
  // Script addresses by id, because a frame's location names its script only by id.
  const urls = new Map<string, string>()
  /** Of the present stop; none while the program runs. */
  let frames: Debugger.CallFrame[] = []
  // Object ids of the scopes handed out at this stop; a scope's reference is its index plus 1.
  let scopes: string[] = []
  // The breakpoint that `enterModule` has set, until the next stop that is told.
  let entry: string | null = null
  // The promise's executor runs at once and replaces this with the real resolver, which
  // `configurationDone` calls.
  let configure = () => {}
  const configured = new Promise<void>((resolve) => {
    configure = resolve
  })

  const urlOf = ({ location }: Debugger.CallFrame): string => urls.get(location.scriptId) ?? ''

  const events: Record<string, (parameters: never) => unknown> = {
    'Debugger.scriptParsed': ({ scriptId, url }: Debugger.ScriptParsedEventDataType) =>
      urls.set(scriptId, url),
    'Debugger.resumed': () => {
      // From here `evaluate` answers that the program is running, and the stack is empty.
      frames = []
    },
    'Debugger.paused': async ({ reason, callFrames }: Debugger.PausedEventDataType) => {
      const [top] = callFrames
      if (!top) return
      // Behind the last line of the user's code a step arrives in Node.js itself.
      if (urlOf(top).startsWith('node:')) await inspector.send('Debugger.stepOut', {})
      else if (reason === 'Break on start' && top.scopeChain[0]?.type !== 'local') await enterModule(top)
      else {
        // It has served once the program stops; left in place, it could stop the program there
        // again.
        if (entry) await inspector.send('Debugger.removeBreakpoint', { breakpointId: entry })
        entry = null
        frames = callFrames
        scopes = []
        // Told last, because the client may ask for the stack as soon as it hears this.
        tell.event('stopped', { reason, threadId: 1, allThreadsStopped: true })
      }
    },
    'NodeRuntime.waitingForDisconnect': () => inspector.close(),
  }

  /**
   * An ES module pauses a first time while it is only being set up. A step leads to its first statement, unless that
   * stands at the very beginning, where a step has been already.
   */
  async function enterModule({ location }: Debugger.CallFrame): Promise<void> {
    const { breakpointId } = await inspector.send('Debugger.setBreakpoint', { location })
    // Kept before the step is sent, since the pause that follows looks here for the breakpoint to
    // remove.
    entry = breakpointId
    await inspector.send('Debugger.stepOver', {})
  }

  // The answer says only that the command was taken; where the program stops next is told by a
  // `stopped` event.
  const step = (command: 'resume' | 'stepOver' | 'stepInto' | 'stepOut') => async () => {
    await inspector.send(`Debugger.${command}`, {})
    return undefined
  }

  return {
    initialize: async () => ({
      supportsConfigurationDoneRequest: true,
      supportsConditionalBreakpoints: true,
    }),

    async launch({ program, args, cwd }: { program: string; args: string[]; cwd: string }) {
      const { child, address } = startProgram(program, args, cwd)
      const listensAt = await address
      // Added only once the address is known, so a program that ends earlier fails the launch
      // instead. A program killed by a signal has no exit code and counts as 1.
      child.once('exit', (code) => tell.ended(code ?? 1))
      inspector = await openInspector(listensAt, (name, parameters) => events[name]?.(parameters))
      // Makes Node.js announce that it is waiting at its end for the debugger to leave; the
      // handler then closes the inspector, and the process can exit.
      await inspector.send('NodeRuntime.notifyWhenWaitingForDisconnect', { enabled: true })
      await inspector.send('Debugger.enable', {})
      await inspector.send('Debugger.setBlackboxPatterns', { patterns: ['^node:'] })
      // Told only now, because breakpoints need the open inspector. The program still waits before
      // its first statement.
      tell.event('initialized')
      await configured
      await inspector.send('Runtime.runIfWaitingForDebugger', {})
      return undefined
    },
    // Wrapped in a function so that `inspector` is read at the call; it has no value yet when this
    // object is built.
    setBreakpoints: (args: DebugProtocol.SetBreakpointsArguments) => setBreakpoints(args, inspector),
    async configurationDone() {
      configure()
      return undefined
    },

    async stackTrace({ levels = frames.length }: DebugProtocol.StackTraceArguments) {
      const stackFrames = frames.slice(0, levels).map((frame, id) => ({
        id,
        name: frame.functionName || (isTopLevel(frame) ? '<module>' : '(anonymous)'),
        source: sourceOf(urlOf(frame)),
        line: frame.location.lineNumber + 1,
        column: (frame.location.columnNumber ?? 0) + 1,
      }))
      return { stackFrames, totalFrames: frames.length }
    },
    async scopes({ frameId }: DebugProtocol.ScopesArguments) {
      const chain = frames[frameId]?.scopeChain.filter(({ type }) => type !== 'global') ?? []
      return {
        scopes: chain.map(({ type, object: { objectId = '' } }) => ({
          name: type,
          // 0 would say that there is nothing in it.
          variablesReference: scopes.push(objectId),
          expensive: false,
        })),
      }
    },
    async variables({ variablesReference }: DebugProtocol.VariablesArguments) {
      // `push` returned the new length, so the first scope has reference 1 and stands at index 0.
      // An unknown reference gives an empty list.
      const objectId = scopes[variablesReference - 1]
      if (!objectId) return { variables: [] }
      const { result } = await inspector.send('Runtime.getProperties', {
        objectId,
        ownProperties: true,
        generatePreview: true,
      })
      const names = new Set(result.map(({ name }) => name))
      // Hidden only when all five are there, so a function with just a variable of its own called
      // `module` still shows it.
      const hidden = OF_THE_MODULE.every((name) => names.has(name)) ? OF_THE_MODULE : []
      // Properties without a value, such as getters, are dropped. Each callback gives a promise,
      // so its empty arrays are flattened only after all are awaited.
      const variables = result.flatMap(async ({ name, value }) =>
        value && !hidden.includes(name)
          ? { name, value: await textOf(value, inspector), type: value.type, variablesReference: 0 }
          : [],
      )
      // The functions of a file would push its data off a short list.
      const isCode = ({ type }: { type: string }) => Number(type === 'function')
      // The sort is stable: a function `f` followed by data `a` and `b` comes out as `a`, `b`,
      // `f`.
      return { variables: (await Promise.all(variables)).flat().sort((a, b) => isCode(a) - isCode(b)) }
    },
    /** Only what is typed in a console may change something. */
    async evaluate({ expression, frameId = 0, context }: DebugProtocol.EvaluateArguments) {
      const callFrameId = frames[frameId]?.callFrameId
      if (callFrameId === undefined) throw new Error('the program is running')
      const { result, exceptionDetails } = await inspector.send('Debugger.evaluateOnCallFrame', {
        callFrameId,
        expression,
        throwOnSideEffect: context !== 'repl',
        generatePreview: true,
        timeout: EVALUATION_MS,
      })
      // The first line of the description holds the error's name and message; the stack below it
      // is cut off.
      if (exceptionDetails) throw new Error(result.description?.split('\n', 1)[0] ?? exceptionDetails.text)
      return { result: await textOf(result, inspector), variablesReference: 0 }
    },

    continue: step('resume'),
    next: step('stepOver'),
    stepIn: step('stepInto'),
    stepOut: step('stepOut'),
    // What ends the program is the end of the connection.
    disconnect: async () => undefined,
  }
}

const isTopLevel = ({ functionLocation }: Debugger.CallFrame): boolean =>
  functionLocation?.lineNumber === 0 && functionLocation.columnNumber === 0

function sourceOf(url: string): DebugProtocol.Source {
  // `fileURLToPath` throws for anything but a file address, such as `node:fs`; the address then
  // serves as a name without a path.
  try {
    return { path: fileURLToPath(url) }
  } catch {
    return { name: url }
  }
}
