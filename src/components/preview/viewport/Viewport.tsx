import { Globe } from 'lucide-react'
import { fields } from '../../../../shared/settings/fields.ts'
import { useField } from '../../../hooks/useField.ts'
import { useT } from '../../../hooks/useT.ts'
import { bridgeCall } from '../../../store/bridge.ts'
import { Button } from '../../ui/Button.tsx'
import { EmptyState } from '../../ui/EmptyState.tsx'
import { clampZoom } from '../state.ts'
import { DeviceFrame } from './DeviceFrame.tsx'
import type { Device } from './devices.ts'
import { hasFrames } from './frame.ts'
import { LoadOverlays } from './LoadOverlays.tsx'
import type { Page } from './usePage.ts'

/** The page itself, in the width and size that the user has chosen. */
export function Viewport({ url, page, device }: { url: string; page: Page; device: Device }) {
  const [isFramed] = useField(fields.deviceFrame)
  const [zoom] = useField(fields.previewZoom)
  if (!hasFrames()) return <ElsewhereOnly url={url} />
  return (
    <div className="viewport">
      <DeviceFrame device={device} isDrawn={isFramed}>
        <div className="viewport-page" style={zoomed(clampZoom(zoom) / 100)} ref={page.place} />
      </DeviceFrame>
      <LoadOverlays page={page} />
    </div>
  )
}

/** Scaled, the page still fills its place: it gets as much more room as it is smaller. */
const zoomed = (scale: number) =>
  scale === 1 ? {} : { scale, inlineSize: `${100 / scale}%`, blockSize: `${100 / scale}%` }

/** This window can't show foreign pages within its own. */
function ElsewhereOnly({ url }: { url: string }) {
  const t = useT()
  return (
    <div className="preview-empty">
      <EmptyState icon={<Globe size={22} aria-hidden />} title={<bdi dir="ltr">{url}</bdi>}>
        <Button variant="primary" onClick={() => void bridgeCall('openExternal', url)}>
          {t('preview.openExternal')}
        </Button>
      </EmptyState>
    </div>
  )
}
