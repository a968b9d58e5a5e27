import { useEffect, useState } from 'react'
import { OFFICIAL_FEED } from '../../../../../shared/updates.ts'
import { useText } from '../../../../hooks/useT.ts'
import { isolated } from '../../../../i18n/translator.ts'
import { useAppStore } from '../../../../store/appStore.ts'
import { bridgeCall } from '../../../../store/bridge.ts'
import { TextInput } from '../../../ui/inputs.tsx'
import { Row } from '../../kit/rows.tsx'
import { keepKeys, usePending } from '../../kit/usePending.ts'
import { validateFeedUrl } from './status.ts'

const HINT = {
  en: `HTTPS only — or leave empty for the official feed: ${OFFICIAL_FEED}`,
  ar: `HTTPS فقط — أو اتركه فارغاً للخلاصة الرسمية: ${isolated(OFFICIAL_FEED)}`,
}

interface FeedFieldProps {
  isWrong: boolean
  onWrong: (isWrong: boolean) => void
  onSave: (url: string) => Promise<void>
}

/** Where newer versions come from. It counts when the field is left. */
export function FeedField({ isWrong, onWrong, onSave }: FeedFieldProps) {
  const text = useText()
  const [inForce, setInForce] = useState('')
  const { text: shown, typed, type, settle } = usePending(inForce)
  const readFeed = async () => setInForce((await bridgeCall('updateFeedUrl')) ?? '')
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked once; each save asks again
  useEffect(() => void readFeed(), [])

  async function save(): Promise<void> {
    if (typed === null) return
    if (validateFeedUrl(typed)) return onWrong(true)
    const url = typed.trim()
    // The official address may move, so nobody's settings hold it.
    await onSave(url === OFFICIAL_FEED ? '' : url)
    // The main half has stored it: the next change of these settings must not bring the old one back.
    await useAppStore.getState().reloadSettings()
    await readFeed()
    settle()
  }

  const fault = isWrong && validateFeedUrl(shown)
  return (
    <>
      <Row k="set.updates.feed" hint={HINT}>
        {() => (
          <TextInput
            className="set-text mono"
            dir="ltr"
            aria-label={text({ en: 'Update feed URL', ar: 'رابط خلاصة التحديثات' })}
            aria-invalid={isWrong}
            placeholder={OFFICIAL_FEED}
            value={shown}
            spellCheck={false}
            onChange={({ target }) => {
              type(target.value)
              onWrong(false)
            }}
            onBlur={() => void save()}
            onKeyDown={(event) => {
              keepKeys(event)
              if (event.key === 'Enter') event.currentTarget.blur()
            }}
          />
        )}
      </Row>
      {fault && (
        <p className="set-note is-bad" role="alert">
          {text(fault)}
        </p>
      )}
    </>
  )
}
