import { isRecord } from '../../../shared/base/isRecord.ts'
import { modelKey } from '../../../shared/models/ids.ts'
import { needsKey, PROVIDER_IDS, PROVIDER_PRESETS } from '../../../shared/models/providers.ts'
import type { RouterModelRow } from '../../../shared/models/routerRows.ts'
import type { AppSettings, ModelRef } from '../../../shared/settings/settings.ts'
import { providerModelList } from '../../lib/providers.ts'
import { MODEL_CARDS } from './cards.ts'

/** A model that can be chosen. */
export interface PickerRow extends ModelRef {
  name: string
  /** What the router's own list says of it. */
  live?: RouterModelRow
}

export interface PickerGroup {
  label: string
  rows: readonly PickerRow[]
  /** The provider can't be called yet. */
  lacksKey?: boolean
  /** From the router's own list. Its label is no word to search for. */
  isLive?: true
}

/** What is known of each provider's models, with what the user has loaded or written for it. */
export const knownGroups = (providers: AppSettings['providers']): PickerGroup[] =>
  PROVIDER_IDS.map((provider) => {
    const { label, catalogue, models } = PROVIDER_PRESETS[provider]
    const ids = [...catalogue, ...models, ...providerModelList(providers[provider], [])]
    return {
      label,
      lacksKey: needsKey(provider) && !providers[provider]?.apiKey,
      rows: firstOfEach(ids, (id) => id).map((model) => ({ provider, model, name: nameOf(model) })),
    }
  })

/** The rest of what the router serves: nothing that its own group has already. */
export function liveGroup(
  label: string,
  rows: readonly RouterModelRow[],
  known: readonly PickerGroup[],
): PickerGroup {
  const listed = known.flatMap((group) => group.rows.filter(({ provider }) => provider === 'openrouter'))
  const keys = new Set(listed.map(({ model }) => modelKey(model)))
  const others = rows.filter(({ id }) => !keys.has(modelKey(id)))
  return {
    label,
    isLive: true,
    rows: firstOfEach(others, ({ id }) => id).map((live) => ({
      provider: 'openrouter',
      model: live.id,
      name: live.name,
      live,
    })),
  }
}

/** The rows of a group that the query finds. One that finds the group itself finds them all. */
export function rowsFor({ label, isLive, rows }: PickerGroup, query: string): readonly PickerRow[] {
  const wanted = query.trim().toLowerCase()
  const fits = (text: string) => text.toLowerCase().includes(wanted)
  return !isLive && fits(label) ? rows : rows.filter(({ model, name }) => fits(model) || fits(name))
}

/** One model has many spellings: the settings may have another one than the list. */
export const isSameModel = (one: ModelRef, other: ModelRef): boolean =>
  one.provider === other.provider && modelKey(one.model) === modelKey(other.model)

/** An answer of another shape counts as an empty list. */
export const routerRowsOf = (answer: unknown): readonly RouterModelRow[] =>
  Array.isArray(answer) && answer.every(isRouterRow) ? answer : []

const isRouterRow = (row: unknown): row is RouterModelRow =>
  isRecord(row) && typeof row.id === 'string' && typeof row.name === 'string'

const nameOf = (id: string): string => MODEL_CARDS[modelKey(id)]?.name ?? id.split('/').at(-1) ?? id

function firstOfEach<T>(values: readonly T[], idOf: (value: T) => string): T[] {
  const firsts = new Map<string, T>()
  for (const value of values) {
    const key = modelKey(idOf(value))
    if (!firsts.has(key)) firsts.set(key, value)
  }
  return [...firsts.values()]
}
