import { useEffect, useState } from 'react'
import { useT, useText } from '../../../hooks/useT.ts'
import { errorTextOf } from '../../../lib/errors.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { ask, bridgeSubscribe } from '../../../store/bridge.ts'
import { PAGES, STILL_READABLE } from './texts.ts'

interface Stage {
  name: string
  detail: string
}

export interface Generation {
  /** How far the wiki is that this page has asked for; null when none is being written. */
  stage: Stage | null
  error: string
  start(): Promise<void>
}

/** Has the wiki written anew, and tells how that goes. */
export function useGeneration(workspace: string, onWritten: () => void): Generation {
  const t = useT()
  const text = useText()
  const [stage, setStage] = useState<Stage | null>(null)
  const [error, setError] = useState('')
  const isRunning = stage !== null
  useEffect(() => {
    if (!isRunning) return undefined
    return bridgeSubscribe('onAgentEvent', (event) => {
      if (event.type === 'wiki_stage') setStage({ name: event.stage, detail: event.detail ?? '' })
    })
  }, [isRunning])

  async function start() {
    setError('')
    setStage({ name: 'scan', detail: '' })
    const { settings, notify } = useAppStore.getState()
    try {
      const reply = await ask('wikiGenerate', workspace, settings.language)
      if (!reply.ok) throw new Error(reply.error || t('wiki.genFailed'))
      onWritten()
      // Somebody who has gone on to another folder would take it for that one's.
      if (useAppStore.getState().workspace === workspace)
        notify(`${t('wiki.generated')}${reply.pages ?? 0} ${text(PAGES)}`)
    } catch (failure) {
      const reason = errorTextOf(failure)
      setError(/api[_\- ]?key/i.test(reason) ? reason + text(STILL_READABLE) : reason)
    }
    setStage(null)
  }

  return { stage, error, start }
}
