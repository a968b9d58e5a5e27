/*
 * Offers the choice of device, its drawn frame, automatic refresh and zoom. The device belongs to
 * the open panel and comes in from outside, while the other three are settings fields, written
 * here and read elsewhere: the viewport applies the frame and the zoom, and `usePreview` checks
 * the refresh setting when files change.
 */
import { Minus, Plus, TabletSmartphone } from 'lucide-react'
import { fields } from '../../../../shared/settings/fields.ts'
import { useField } from '../../../hooks/useField.ts'
import { useNumerals, useT } from '../../../hooks/useT.ts'
import { IconButton } from '../../ui/Button.tsx'
import { SegmentedControl } from '../../ui/SegmentedControl.tsx'
import { clampZoom, ZOOM_STEP } from '../state.ts'
import { DEVICES, type Device } from '../viewport/devices.ts'

/** In which width and size the page is shown, and whether it follows the files. */
export function PageControls({ device, setDevice }: { device: Device; setDevice: (device: Device) => void }) {
  const t = useT()
  const [isFramed, setFramed] = useField(fields.deviceFrame)
  const [refreshes, setRefreshes] = useField(fields.autoRefresh)
  return (
    <div className="page-controls">
      <SegmentedControl
        value={device}
        onChange={setDevice}
        options={(Object.keys(DEVICES) as Device[]).map((value) => {
          // Renamed with a capital, since JSX takes a lower-case name for an HTML element. The
          // icon is hidden from screen readers, so `name` carries the words.
          const { icon: Icon, label } = DEVICES[value]
          return { value, label: <Icon size={14} aria-hidden />, name: t(label), title: t(label) }
        })}
      />
      <IconButton
        aria-label={t('preview.deviceFrame')}
        title={t('preview.deviceFrame')}
        aria-pressed={isFramed}
        active={isFramed}
        onClick={() => setFramed(!isFramed)}
      >
        <TabletSmartphone size={14} aria-hidden />
      </IconButton>
      <button
        type="button"
        className="preview-chip"
        title={t('preview.autoRefresh')}
        aria-pressed={refreshes}
        onClick={() => setRefreshes(!refreshes)}
      >
        {t('preview.autoRefresh')}
      </button>
      <ZoomControl />
    </div>
  )
}

/**
 * Steps the stored zoom up and down within its limits; a click on the number itself returns to
 * 100.
 */
function ZoomControl() {
  const t = useT()
  const numerals = useNumerals()
  const [stored, setZoom] = useField(fields.previewZoom)
  // The stored number may lie outside the range, so it is clamped before it is shown or stepped
  // from: a stored 20 shows as 50, and the next step up gives 60, not 30.
  const zoom = clampZoom(stored)
  // Each neighbour is clamped too, so at a limit it equals the present zoom and its button is
  // disabled. At 150, `more` is 160 cut to 150; at 145 it is 150, a shorter last step.
  const [less, more] = [clampZoom(zoom - ZOOM_STEP), clampZoom(zoom + ZOOM_STEP)]
  return (
    // biome-ignore lint/a11y/useSemanticElements: a field set is for fields
    <div role="group" className="zoom" aria-label={t('preview.zoom')} title={t('preview.zoom')}>
      <IconButton aria-label={`−${ZOOM_STEP}%`} disabled={less === zoom} onClick={() => setZoom(less)}>
        <Minus size={13} aria-hidden />
      </IconButton>
      <button type="button" title="50–150%" onClick={() => setZoom(100)}>
        <bdi dir="ltr">{numerals(zoom)}%</bdi>
      </button>
      <IconButton aria-label={`+${ZOOM_STEP}%`} disabled={more === zoom} onClick={() => setZoom(more)}>
        <Plus size={13} aria-hidden />
      </IconButton>
    </div>
  )
}
