import mark from '../icons/mark.svg'

/** The product's mark. It keeps its colours in every theme. */
export const BrandMark = ({ size = 20 }: { size?: number }) => (
  <img src={mark} width={size} height={size} className="brand-mark" alt="VAVEDI" draggable={false} />
)
