import { PUSHES } from '../../../shared/bridge/pushes.ts'
import { platform } from '../../platform/index.ts'

const FLUSH_MS = 16
/** The page takes a push of exactly this for the end of the command. */
const END = '\r\n'

/** What a terminal shows. Pieces are joined for a moment: each push is the costliest step on their way. */
export class PageText {
  private pending = ''
  private timer: NodeJS.Timeout | null = null

  constructor(private readonly terminalId: string) {}

  add(text: string): void {
    this.pending += text
    this.timer ??= setTimeout(() => this.flush(), FLUSH_MS).unref()
  }

  endCommand(): void {
    this.flush()
    this.send(END)
  }

  private flush(): void {
    if (this.timer) clearTimeout(this.timer)
    this.timer = null
    const text = this.pending
    this.pending = ''
    if (text) this.send(text === END ? '\n' : text)
  }

  private send(data: string): void {
    platform().send(PUSHES.onTerminal, { terminalId: this.terminalId, data })
  }
}
