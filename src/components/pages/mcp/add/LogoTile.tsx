import { Server } from 'lucide-react'
import { catalogLogoFor } from '../../../../lib/mcp/logos.ts'
import { IconTile } from '../../../ui/marks.tsx'
import { ServerLogo } from '../ServerLogo.tsx'

/** The logo of a server that can be added, or a neutral mark. */
export function LogoTile({ of }: { of: Parameters<typeof catalogLogoFor>[0] }) {
  const logo = catalogLogoFor(of)
  return (
    <IconTile tone="var(--dim)" icon={logo ? <ServerLogo path={logo} /> : <Server size={16} aria-hidden />} />
  )
}
