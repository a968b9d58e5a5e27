/*
 * Shows a command with its exit code as a row that opens onto the end of its output. Members of
 * another type become an empty text or -1, so a row is drawn for whatever content comes. The row
 * itself has the tone 'warn' in either case, and the stamp tells success from failure.
 */
import { parseRecord } from '../../../../shared/base/parseRecord.ts'
import { useNumerals, useT } from '../../../hooks/useT.ts'
import { withoutColours } from '../../../lib/devLog.ts'
import { Stamp } from '../../ui/marks.tsx'
import { FoldRow } from './FoldRow.tsx'

/**
 * A command of 140 characters is shown whole. One of 141 loses its last and gets an ellipsis,
 * while the tooltip keeps it all.
 */
const COMMAND_LENGTH = 140

/** A check that the engine ran by itself. */
export function VerifyRow({ content }: { content: string }) {
  const t = useT()
  const digits = useNumerals()
  const card = parseRecord(content) ?? {}
  const command = typeof card.cmd === 'string' ? card.cmd : ''
  const output = typeof card.outputTail === 'string' ? card.outputTail : ''
  // A missing code counts as a failure, since anything but 0 gets the bad stamp.
  const exitCode = typeof card.exitCode === 'number' ? card.exitCode : -1
  return (
    <FoldRow
      tone="warn"
      head={
        <>
          <span className="tag" dir="ltr">
            VERIFY
          </span>
          <code className="fold-brief" dir="ltr" title={command}>
            {command.length > COMMAND_LENGTH
              ? `${command.slice(0, COMMAND_LENGTH)}…`
              : command || t('tool.noOutput')}
          </code>
          <Stamp tone={exitCode === 0 ? 'ok' : 'bad'} dir="ltr">
            EXIT {digits(exitCode)}
          </Stamp>
        </>
      }
    >
      <div className="fold-caption">{t('mv.output.exit', null, { n: digits(exitCode) })}</div>
      <pre className="fold-text" dir="ltr">
        {withoutColours(output) || t('tool.noOutput')}
      </pre>
    </FoldRow>
  )
}
