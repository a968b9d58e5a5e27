import { type EffortDescriptor, effortLevelsFor } from '../../shared/models/effort.ts'
import type { ProviderId } from '../../shared/models/providers.ts'
import { useAppStore } from '../store/appStore.ts'
import { ask } from '../store/bridge.ts'
import { useLoad } from './useLoad.ts'

/**
 * How hard a model can be asked to think. What we know of it holds until the main half has answered, which also knows
 * the router's list and what a server has refused; a run may have taught it more.
 */
export function useEffortLevels(provider: ProviderId, model: string): EffortDescriptor {
  const running = useAppStore((s) => s.running)
  const { data } = useLoad(() => ask('effortLevels', provider, model), [provider, model, running])
  const isOfModel = data?.provider === provider && data.model === model
  return isOfModel ? data : effortLevelsFor(provider, model)
}
