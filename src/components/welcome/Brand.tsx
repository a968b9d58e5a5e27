/*
 * Puts the brand together without any props: the name comes from the texts, and the version
 * appears twice, as the chip's text and inside its tooltip.
 */
import { APP_VERSION } from '../../../shared/base/version.ts'
import { useT } from '../../hooks/useT.ts'
import { BrandMark } from '../ui/BrandMark.tsx'
import { Stamp } from '../ui/marks.tsx'

/** The product's mark, name and version. */
export function Brand() {
  const t = useT()
  return (
    <div className="brand">
      <span className="brand-plate">
        <BrandMark size={52} />
      </span>
      <strong dir="ltr">{t('app.name')}</strong>
      <Stamp dir="ltr" title={t('ck.hero.verTip', null, { v: APP_VERSION })}>
        v{APP_VERSION}
      </Stamp>
    </div>
  )
}
