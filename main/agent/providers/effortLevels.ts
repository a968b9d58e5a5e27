import { type EffortDescriptor, effortLevelsFor } from '../../../shared/models/effort.ts'
import type { ProviderId } from '../../../shared/models/providers.ts'
import { getSettings } from '../../services/settings/store.ts'
import { openrouterReasons } from './models/routerList.ts'
import { refCreds } from './routing.ts'
import { sentModelId } from './turn.ts'
import { placeOf } from './wire/place.ts'
import { isLevel, refusedAt } from './wire/refusals.ts'

/** The levels of a model, with what the router's list says of it, and without any where they have been refused. */
export function effortLevels(provider: ProviderId, model: string): EffortDescriptor {
  const descriptor = effortLevelsFor(provider, model, openrouterReasons(model))
  const { baseUrl } = refCreds(getSettings(), { provider })
  const place = placeOf({ model: { provider, model: sentModelId({ provider, model }) }, baseUrl })
  const isRefused = [...refusedAt(place).members].some(isLevel)
  return isRefused ? { ...descriptor, levels: [] } : descriptor
}
