import { ExternalLink } from 'lucide-react'
import { useT } from '../../../../hooks/useT.ts'
import { bridgeCall } from '../../../../store/bridge.ts'
import { Button } from '../../../ui/Button.tsx'

/** Opens the documentation of a server in the browser, if it has any. */
export function DocsLink({ url }: { url: string | undefined }) {
  const t = useT()
  if (!url) return null
  return (
    <Button variant="ghost" title={url} onClick={() => void bridgeCall('openExternal', url)}>
      <ExternalLink size={12} aria-hidden />
      {t('mcp.docs')}
    </Button>
  )
}
