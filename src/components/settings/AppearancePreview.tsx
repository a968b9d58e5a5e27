/*
 * Draws a miniature window from empty elements and passes two settings to the style sheet as data
 * attributes. It only reads the fields, so the picture changes when the settings do and never
 * writes them. Assistive technology meets it as one image with a single label.
 */
import { fields as f } from '../../../shared/settings/fields.ts'
import { useField } from '../../hooks/useField.ts'
import { useT } from '../../hooks/useT.ts'

/** A small window that wears the settings below it. */
export function AppearancePreview() {
  const t = useT()
  // When this is false the glow gets an empty data-dim attribute; when true, undefined makes React
  // leave it out. A style therefore has to test for its presence, not its value.
  const [ambient] = useField(f.ambientGlow)
  const [specular] = useField(f.specularEdges)
  const label = t('settings.appearance.preview')
  return (
    <div className="aurora-panel look" role="img" aria-label={label} data-specular={specular ? 'on' : 'off'}>
      <div className="look-glow" data-dim={ambient ? undefined : ''} />
      <div className="look-window">
        <div className="look-bar">
          <i />
          <i />
          <i />
        </div>
        <div className="look-card">
          <i />
          <i />
          <i />
        </div>
        <div className="look-row">
          <b />
          <b />
          <i />
        </div>
      </div>
      <p className="look-caption">
        {label}
        <span className="look-live">{t('settings.appearance.preview.live')}</span>
      </p>
    </div>
  )
}
