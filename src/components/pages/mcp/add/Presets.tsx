/*
 * Lists the presets with their category, description and documentation. Choosing one saves
 * nothing: it turns the preset into a form and hands that to the parent, where the user completes
 * it.
 */
import { Plus } from 'lucide-react'
import type { McpPreset } from '../../../../../shared/mcp.ts'
import { useT } from '../../../../hooks/useT.ts'
import { formFromPreset } from '../../../../lib/mcp/form.ts'
import { Button } from '../../../ui/Button.tsx'
import { SectionTitle, Stamp } from '../../../ui/marks.tsx'
import type { Adding } from './adding.ts'
import { DocsLink } from './DocsLink.tsx'
import { LogoTile } from './LogoTile.tsx'

/**
 * Takes onForm alone from the shared callbacks, because no server is added here that onAdded could
 * report.
 */
interface PresetsProps extends Pick<Adding, 'onForm'> {
  presets: readonly McpPreset[]
}

/** The servers that the program itself knows. Each opens a form that is filled in. */
export function Presets({ presets, onForm }: PresetsProps) {
  const t = useT()
  // Returns before the section is built, so an empty list leaves no lonely title behind.
  if (presets.length === 0) return null
  // The logo is looked up by name alone, as no catalogue id is passed here. The tooltip carries
  // the whole description in case the row shows less of it.
  return (
    <section className="mcp-presets">
      <SectionTitle title={t('mcp.presets')} />
      <ul className="item-list">
        {presets.map((preset) => (
          <li key={preset.id} className="item-row">
            <LogoTile of={{ name: preset.name }} />
            <div className="item-texts">
              <span title={preset.name}>
                <bdi>{preset.name}</bdi> <Stamp dir="ltr">{preset.category}</Stamp>
              </span>
              <span className="mcp-two-lines" dir="auto" title={preset.description}>
                {preset.description}
              </span>
            </div>
            <div className="item-end">
              <DocsLink url={preset.docsUrl} />
              <Button title={t('mcp.addFromPreset')} onClick={() => onForm(formFromPreset(preset))}>
                <Plus size={13} aria-hidden />
                {t('mcp.addFromPreset')}
              </Button>
            </div>
          </li>
        ))}
      </ul>
    </section>
  )
}
