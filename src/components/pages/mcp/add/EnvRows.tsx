/*
 * Edits the key and value pairs of the server form. The rows live with the parent: typing,
 * deleting and adding each build a new list for onChange, and the change is visible once that list
 * comes back as a prop.
 */
import { Plus, X } from 'lucide-react'
import { useT, useText } from '../../../../hooks/useT.ts'
import type { McpServerForm } from '../../../../lib/mcp/form.ts'
import { Button, IconButton } from '../../../ui/Button.tsx'
import { TextInput } from '../../../ui/inputs.tsx'
import { VALUE } from './texts.ts'

/**
 * Derived from the form's type, so a change to its rows is checked here as well.
 */
type Rows = McpServerForm['envRows']

/** The variables that a server starts with. */
export function EnvRows({ rows, onChange }: { rows: Rows; onChange: (rows: Rows) => void }) {
  const t = useT()
  const text = useText()
  // Merges a change into the row at one place. With A=1 and B=2, put(1, { value: '3' }) gives A=1
  // and B=3. Empty and duplicate names pass through as typed.
  const put = (at: number, some: Partial<Rows[number]>) =>
    onChange(rows.map((row, index) => (index === at ? { ...row, ...some } : row)))
  // Deleting goes by place and not by name, so of two rows with the same name only the chosen one
  // disappears.
  return (
    <div className="mcp-env">
      {rows.map(({ key, value }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a row is its place, its name changes with each letter
        <div key={index} dir="ltr">
          <TextInput
            className="mono"
            spellCheck={false}
            aria-label={t('mcp.env')}
            placeholder="KEY"
            value={key}
            onChange={({ target }) => put(index, { key: target.value })}
          />
          <TextInput
            className="mono"
            spellCheck={false}
            aria-label={`${key || 'KEY'}: ${text(VALUE)}`}
            placeholder={text(VALUE)}
            value={value}
            onChange={({ target }) => put(index, { value: target.value })}
          />
          <IconButton
            aria-label={`${t('ws.delete')} ${key}`.trim()}
            title={t('ws.delete')}
            onClick={() => onChange(rows.filter((_, place) => place !== index))}
          >
            <X size={13} aria-hidden />
          </IconButton>
        </div>
      ))}
      <Button variant="ghost" onClick={() => onChange([...rows, { key: '', value: '' }])}>
        <Plus size={13} aria-hidden />
        {t('mcp.env')}
      </Button>
    </div>
  )
}
