/*
 * Edits a port by typing or by one-step buttons and hands the resulting value to onChange. The
 * rules prop decides what typed text means, so one field serves servers with different policies. A
 * local draft covers the port in force until the change has been answered.
 */
import { Minus, Plus } from 'lucide-react'
import { useState } from 'react'
import { IconButton } from '../../../ui/Button.tsx'
import { TextInput } from '../../../ui/inputs.tsx'
import { Spinner } from '../../../ui/Spinner.tsx'
import { keepKeys } from '../../kit/usePending.ts'
import { type PortRules, portAfter } from './ports.ts'

interface PortFieldProps {
  label: string
  port: number
  rules: PortRules
  busy: boolean
  onChange: (port: number) => Promise<unknown>
}

/** The port of a server, with a button on either side. What is typed stays until it is in force. */
export function PortField({ label, port, rules, busy, onChange }: PortFieldProps) {
  const [typed, setTyped] = useState<string | null>(null)
  const shown = typed ?? String(port)
  // The sent value stays as the draft during onChange, otherwise the field would fall back to the
  // old port while waiting.
  const send = async (next: number) => {
    const sent = String(next)
    setTyped(sent)
    await onChange(next)
    // Somebody may be typing the next one.
    setTyped((now) => (now === sent ? null : now))
  }
  // With 80 typed and 48000 in force, API_PORT gives null and the draft is dropped, while
  // REMOTE_PORT sends 1024.
  const leave = () => {
    if (busy) return
    const next = rules.sent(shown, port)
    if (next === null) setTyped(null)
    else void send(next)
  }
  const step = (by: number) => void send(portAfter(rules.start(shown, port), by))
  return (
    <>
      {busy && <Spinner />}
      <span className="set-stepper" dir="ltr">
        <IconButton aria-label={`${label} -1`} title="-1" disabled={busy} onClick={() => step(-1)}>
          <Minus size={14} aria-hidden />
        </IconButton>
        <TextInput
          inputMode="numeric"
          className="mono"
          aria-label={label}
          value={shown}
          onChange={({ target }) => setTyped(target.value.replace(/\D/g, ''))}
          onBlur={leave}
          onKeyDown={(event) => {
            keepKeys(event)
            // Enter leaves the field, so onBlur is the one place that sends typed text.
            if (event.key === 'Enter') event.currentTarget.blur()
          }}
        />
        <IconButton aria-label={`${label} +1`} title="+1" disabled={busy} onClick={() => step(1)}>
          <Plus size={14} aria-hidden />
        </IconButton>
      </span>
    </>
  )
}
