import { type RefObject, useEffect, useRef } from 'react'
import type { CommandNotice } from '../../../shared/bridge/pushes.ts'
import { fields } from '../../../shared/settings/fields.ts'
import { useField } from '../../hooks/useField.ts'
import { translatorFor } from '../../i18n/translator.ts'
import { errorTextOf } from '../../lib/errors.ts'
import { useAppStore } from '../../store/appStore.ts'
import { ask, bridgeCall, bridgeSubscribe } from '../../store/bridge.ts'
import { EMPTY, typeInto, visible } from './lineEditor.ts'
import { openScreen, type Screen } from './screen.ts'
import { coloured, terminalPrompt } from './theme.ts'

interface TerminalControls {
  /** Where the screen goes. */
  place: RefObject<HTMLDivElement | null>
  interrupt(): void
  clear(): void
}

/** The workspace's terminal on a fresh screen. */
export function useTerminal(onBlocked: (notice: CommandNotice) => void): TerminalControls {
  const place = useRef<HTMLDivElement>(null)
  const session = useRef<Session>(null)
  const [fontSize] = useField(fields.terminalFontSize)
  const [scrollback] = useField(fields.scrollback)

  // biome-ignore lint/correctness/useExhaustiveDependencies: the screen lives as long as the panel; settings follow below
  useEffect(() => {
    if (!place.current) return
    const screen = openScreen(place.current, { fontSize, scrollback })
    const opened = openSession(screen)
    session.current = opened
    const ends = [
      bridgeSubscribe('onTermBlocked', (notice) => {
        onBlocked(notice)
        opened.refuse(notice.cmd)
      }),
      bridgeSubscribe('onTerminal', ({ terminalId, data }) => {
        if (terminalId === useAppStore.getState().terminalId) opened.receive(data)
      }),
    ]
    void useAppStore.getState().ensureTerminal()
    if (!document.querySelector('[data-modal-open="true"]')) screen.terminal.focus()
    return () => {
      for (const end of ends) end()
      screen.close()
    }
  }, [])

  useEffect(() => {
    const { terminal, resize } = session.current?.screen ?? {}
    if (!terminal) return
    Object.assign(terminal.options, { fontSize, scrollback })
    resize?.()
  }, [fontSize, scrollback])

  return {
    place,
    interrupt: () => session.current?.type('\x03'),
    clear: () => session.current?.clear(),
  }
}

type Session = ReturnType<typeof openSession>

/** What is typed goes to the shell line by line; what the shell says stands between the prompts. */
function openSession(screen: Screen) {
  const { terminal, cellsOf } = screen
  let line = EMPTY
  /** The main half is about to say why nothing runs, and no end of a command will follow. */
  let owesPrompt = false
  /** Settled once the command has started: nobody reads what is typed for it before. */
  let started: Promise<unknown> = Promise.resolve()
  let tail = ''
  const write = (text: string) => {
    tail = (tail + text.slice(-4)).replaceAll('\r', '').slice(-2)
    screen.write(text)
  }
  const idOf = () => useAppStore.getState().terminalId
  const prompt = () => write(terminalPrompt() + visible(line.text))

  function type(data: string): void {
    const wasRunning = line.isRunning
    const typed = typeInto(line, data, { prompt: terminalPrompt(), cellsOf })
    line = typed.line
    if (typed.shown) write(typed.shown)
    const { call } = typed
    const id = idOf()
    if (!call) return
    if (!id) {
      startedNothing()
    } else if ('run' in call) {
      started = ask('termExec', id, call.run).catch(startedNothing)
    } else if ('write' in call) {
      const text = call.write
      void started.then(() => bridgeCall('termWrite', id, text))
    } else {
      owesPrompt = !wasRunning
      void bridgeCall('termInterrupt', id)
    }
  }

  /** No end of a command will be told, so the next line begins at once. */
  function startedNothing(error?: unknown): void {
    if (error) write(coloured('bad', errorTextOf(error) || String(error)))
    if (!tail.endsWith('\n')) write('\r\n')
    line = EMPTY
    prompt()
  }

  terminal.onData(type)
  const t = translatorFor(useAppStore.getState().settings.language === 'ar')
  write(`${coloured('faint', t('terminal-banner'))} — ${t('term.hint')}\r\n`)
  prompt()

  return {
    screen,
    type,
    receive(data: string): void {
      const hasEnded = line.isRunning && data === END_OF_COMMAND
      // The reasons take the place of the prompt that stands between the refusal and them.
      if (owesPrompt && !line.text && data.startsWith('\r\n')) write(`\r\x1b[K${UP}`)
      if (!hasEnded) write(data)
      // The shell ends its output with a line break of its own, also where there is one already.
      else if (tail === '\n\n') write(UP)
      if (hasEnded) {
        line = EMPTY
        void useAppStore.getState().filesChanged()
      }
      if (line.isRunning || !(hasEnded || owesPrompt)) return
      owesPrompt = false
      prompt()
    },
    /** The guard has refused a command, here or elsewhere. Its reasons follow as output. */
    refuse(command: string): void {
      owesPrompt = line.isRunning
      line = { ...line, isRunning: false }
      write(`\r\n${coloured('bad', `■ blocked: ${command}`)}\r\n`)
      prompt()
    },
    clear(): void {
      line = { ...line, text: '' }
      terminal.clear()
      if (line.isRunning) return
      write('\r\x1b[K')
      prompt()
    },
  }
}

const END_OF_COMMAND = '\r\n'
const UP = '\x1b[A'
