import type { ProviderMessage } from '../../providers/types.ts'

/** The size of a conversation in characters, kept up to date without reading it again at every turn. */
export interface TranscriptTracker {
  readonly chars: number
  push(message: ProviderMessage): void
  replaceAll(messages: readonly ProviderMessage[]): void
}

export function createTranscriptTracker(messages: readonly ProviderMessage[]): TranscriptTracker {
  let chars = sizeOf(messages)
  return {
    get chars() {
      return chars
    },
    push(message) {
      chars += msgChars(message)
    },
    replaceAll(next) {
      chars = sizeOf(next)
    },
  }
}

const msgChars = (message: ProviderMessage): number => JSON.stringify(message).length

const sizeOf = (messages: readonly ProviderMessage[]): number =>
  messages.reduce((sum, message) => sum + msgChars(message), 0)
