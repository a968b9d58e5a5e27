import { useDeferredValue, useMemo } from 'react'
import type { ModelInfoReply } from '../../../shared/models/info.ts'
import type { RouterModelRow } from '../../../shared/models/routerRows.ts'
import { useLoad } from '../../hooks/useLoad.ts'
import { useT } from '../../hooks/useT.ts'
import { useAppStore } from '../../store/appStore.ts'
import { ask } from '../../store/bridge.ts'
import { knownGroups, liveGroup, type PickerGroup, routerRowsOf } from './pickerRows.ts'

interface Models {
  groups: readonly PickerGroup[]
  /** What the router lists now. */
  live: readonly RouterModelRow[]
  /** The router is being asked. */
  isLoading: boolean
  infos: ReadonlyMap<string, ModelInfoReply>
}

const NONE: readonly RouterModelRow[] = []
const NO_INFOS: ReadonlyMap<string, ModelInfoReply> = new Map()

/** Every model that can be chosen. Figures and live rows come when they are there; nothing waits for them. */
export function useModels(): Models {
  const t = useT()
  const providers = useAppStore((s) => s.settings.providers)
  const hasRouter = Boolean(providers.openrouter?.apiKey)
  const known = useMemo(() => knownGroups(providers), [providers])

  const loaded = useLoad(
    async () => (hasRouter ? routerRowsOf(await ask('openrouterLiveModels')) : NONE),
    [hasRouter],
  )
  const listed = (hasRouter && loaded.data) || NONE
  // Hundreds of rows at once: they are drawn between the frames.
  const live = useDeferredValue(listed)
  const label = t('mp.liveGroup')
  const groups = useMemo(() => [...known, liveGroup(label, live, known)], [known, label, live])

  const infos = useLoad(() => infosOf(known), [known])
  return {
    groups,
    live,
    isLoading: hasRouter && (loaded.loading || live !== listed),
    infos: infos.data ?? NO_INFOS,
  }
}

/** All are asked at once and shown at once. One that fails is not known. */
async function infosOf(groups: readonly PickerGroup[]): Promise<ReadonlyMap<string, ModelInfoReply>> {
  const ids = [...new Set(groups.flatMap(({ rows }) => rows.map(({ model }) => model)))]
  const answers = await Promise.allSettled(ids.map((id) => ask('modelInfo', id)))
  return new Map(
    answers.flatMap((answer, at) => (answer.status === 'fulfilled' ? [[ids[at] ?? '', answer.value]] : [])),
  )
}
