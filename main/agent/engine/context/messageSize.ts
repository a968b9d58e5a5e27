import type { ProviderMessage } from '../../providers/types.ts'

/** Where the size of a conversation has to be guessed. */
export const CHARS_PER_TOKEN = 3.5

/** A picture costs about as much as a page of text, however many characters its bytes take up. */
const PICTURE_CHARS = 5_000

/** How much of a model's window a message takes up, in characters. */
export function messageSize(message: ProviderMessage): number {
  const images = (message.role !== 'assistant' && message.images?.length) || 0
  const words = images > 0 ? { ...message, images: [] } : message
  return JSON.stringify(words).length + images * PICTURE_CHARS
}

export const sizeOf = (messages: readonly ProviderMessage[]): number =>
  messages.reduce((sum, message) => sum + messageSize(message), 0)
