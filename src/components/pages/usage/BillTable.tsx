import type { ReactNode } from 'react'
import { useT } from '../../../hooks/useT.ts'

export interface BillLine {
  key: string
  name: string
  /** What there is to know besides, in short. */
  details: readonly ReactNode[]
  tokens: string
  cost: string
  /** Where the figures come from. */
  title: string
}

/** Who has used how much, and what that has cost. */
export function BillTable({ label, lines }: { label: string; lines: readonly BillLine[] }) {
  const t = useT()
  return (
    <table className="usage-table" aria-label={label}>
      <thead>
        <tr>
          <th scope="col">{t('usage.model')}</th>
          <th scope="col">{t('usage.tokens')}</th>
          <th scope="col">{t('usage.cost')}</th>
        </tr>
      </thead>
      <tbody>
        {lines.map(({ key, name, details, tokens, cost, title }) => (
          <tr key={key} title={title}>
            <th scope="row">
              <bdi>{name}</bdi>
              <span className="usage-details">
                {details.map((detail, at) => (
                  // biome-ignore lint/suspicious/noArrayIndexKey: they have nothing but their place
                  <bdi key={at}>{detail}</bdi>
                ))}
              </span>
            </th>
            <td>
              <bdi>{tokens}</bdi>
            </td>
            <td>
              <bdi>{cost}</bdi>
            </td>
          </tr>
        ))}
      </tbody>
    </table>
  )
}
