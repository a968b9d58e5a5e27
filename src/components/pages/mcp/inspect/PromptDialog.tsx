/*
 * Asks a server for one prompt and shows the text that comes back. A prompt with arguments starts
 * as a form, and submitting it sends the values; one without starts with a spinner while the
 * effect sends the request. A text replaces the form and can be copied, whereas an error brings
 * the form up, or leaves it there, so that the user can try again.
 */
import { useEffect, useRef, useState } from 'react'
import type { MCPServerConfig, McpPromptInfo } from '../../../../../shared/mcp.ts'
import { useCopy } from '../../../../hooks/useCopy.ts'
import { useT } from '../../../../hooks/useT.ts'
import { bridgeCallOr } from '../../../../store/bridge.ts'
import { Button } from '../../../ui/Button.tsx'
import { Modal } from '../../../ui/Modal.tsx'
import { Spinner } from '../../../ui/Spinner.tsx'
import { UNAVAILABLE } from '../texts.ts'

interface PromptDialogProps {
  server: MCPServerConfig
  prompt: McpPromptInfo
  onClose: () => void
}

/**
 * Exactly one of the two keys is there, and the rendering tells them apart by asking which.
 */
type Answer = { text: string } | { error: string }

/** Has a server fill in one of its prompts. One without arguments is asked for at once. */
export function PromptDialog({ server, prompt, onClose }: PromptDialogProps) {
  const t = useT()
  const { name, description, arguments: args = [] } = prompt
  // Every argument has an entry from the start, so those left blank are sent as well.
  const [values, setValues] = useState(() => Object.fromEntries(args.map((one) => [one.name, ''])))
  // True from the first render when there is nothing to fill in. Otherwise the bare form would
  // flash up before the effect has run.
  const [isAsking, setAsking] = useState(args.length === 0)
  const [answer, setAnswer] = useState<Answer | null>(null)
  const { copied, copy } = useCopy()

  // The former answer stays until the new one is in, so an error remains readable during the next
  // try.
  async function get() {
    setAsking(true)
    const missing = { ok: false, error: UNAVAILABLE.prompts } as const
    const reply = await bridgeCallOr('mcpPromptGet', missing, server.id, name, values)
    setAsking(false)
    setAnswer(reply.ok ? { text: reply.text } : { error: reply.error || 'Failed to get the prompt.' })
  }
  // Holds the first request, or null when the user has to fill in the form. It is emptied after
  // use, so an effect that runs twice, as in React's strict mode, asks only once.
  const begin = useRef(args.length === 0 ? get : null)
  useEffect(() => {
    void begin.current?.()
    begin.current = null
  }, [])

  // Null means that there is no text yet. An empty text is an answer too, and must not bring the
  // form back.
  const text = answer && 'text' in answer ? answer.text : null
  return (
    <Modal
      open
      width={640}
      title={
        <bdi>
          {name} · {server.name}
        </bdi>
      }
      onClose={onClose}
      footer={
        <>
          {text !== null && (
            <Button variant="ghost" onClick={() => copy(text)}>
              {t(copied ? 'mcp.copied' : 'mcp.copy')}
            </Button>
          )}
          <Button variant="ghost" onClick={onClose}>
            {t('ws.cancel')}
          </Button>
        </>
      }
    >
      <div className="mcp-prompt">
        {text !== null ? (
          <pre dir="auto">{text || t('mcp.emptyResource')}</pre>
        ) : args.length === 0 && isAsking ? (
          <Spinner />
        ) : (
          <form
            onSubmit={(event) => {
              // Without this the browser would submit the form itself and reload the page.
              event.preventDefault()
              void get()
            }}
          >
            {answer && 'error' in answer && (
              <p role="alert" className="field-error" dir="auto">
                {answer.error}
              </p>
            )}
            <p dir="auto">{description || t('mcp.promptArgsHint')}</p>
            {args.map((one) => (
              <label key={one.name} title={one.description || one.name}>
                <code dir="ltr">
                  {one.name}
                  {one.required && <b> *</b>}
                </code>
                <input
                  className="input"
                  dir="auto"
                  value={values[one.name] ?? ''}
                  onChange={({ target }) => setValues((all) => ({ ...all, [one.name]: target.value }))}
                />
              </label>
            ))}
            <Button variant="primary" type="submit" disabled={isAsking}>
              {isAsking && <Spinner />}
              {t('mcp.promptGet')}
            </Button>
          </form>
        )}
      </div>
    </Modal>
  )
}
