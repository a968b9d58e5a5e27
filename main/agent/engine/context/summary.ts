import type { ProviderCredentials } from '../../../../shared/models/info.ts'
import { COMPACT_REQUEST } from '../../prompts/engineTexts.ts'
import { collectAnswer } from '../../providers/collectText.ts'
import type { ProviderMessage, StreamArgs, StreamResult } from '../../providers/types.ts'
import { failureCode } from '../errors.ts'

type Asked = Pick<StreamArgs, 'model' | 'system' | 'signal' | 'maxRetries'> & ProviderCredentials

/**
 * Has a model sum up a conversation. Where it cannot read all of that, it gets the short form.
 *
 * Its answer may be anything but a summary: whoever puts it in the place of the conversation has to look.
 */
export async function sumUp(
  asked: Asked,
  conversation: (isShort: boolean) => readonly ProviderMessage[],
): Promise<StreamResult & { text: string }> {
  // Asked by the user's side: a model that spoke last would only go on.
  const ask = (isShort: boolean) =>
    collectAnswer({
      ...asked,
      messages: [...conversation(isShort), { role: 'user', text: COMPACT_REQUEST }],
      promptCaching: false,
    })
  try {
    const answer = await ask(false)
    if (answer.stopReason !== 'context_full') return answer
  } catch (failure) {
    if (failureCode(failure) !== 'context_full') throw failure
  }
  return ask(true)
}

/** An answer that ends like this sums up nothing, whatever it says. */
export const isBrokenOff = ({ stopReason }: StreamResult): boolean =>
  ['refusal', 'content_filter', 'context_full'].includes(stopReason)
