import { TriangleAlert } from 'lucide-react'
import { useT } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { bridge } from '../../../store/bridge.ts'
import { Button } from '../../ui/Button.tsx'

/** Asks for the skills that the folder has brought along. A run has left them out. Two pages do, in words of their own. */
export function TrustBanner({ words = 'skills' }: { words?: 'skills' | 'dna' }) {
  const t = useT()
  const isAsked = useAppStore((s) => s.skillsTrustNeeded)
  const trust = useAppStore((s) => s.trustWorkspaceSkills)
  if (!isAsked) return null
  return (
    <div role="alert" className="banner is-warn skill-trust">
      <div>
        <b>
          <TriangleAlert size={15} aria-hidden />
          {t(`${words}.trust.title`)}
        </b>
        <p>{t(bridge.skillsTrust ? `${words}.trust.body` : 'skills.trust.unavailable')}</p>
      </div>
      {bridge.skillsTrust && (
        <Button variant="primary" onClick={() => void trust()}>
          {t(`${words}.trust.btn`)}
        </Button>
      )}
    </div>
  )
}
