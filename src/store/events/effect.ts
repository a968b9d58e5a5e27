import type { AgentEventType, EventOf } from '../../../shared/run/events.ts'
import type { Bilingual } from '../../i18n/dictionary.ts'
import type { AppStore } from '../appStore.ts'
import type { RunRecord } from '../run/record.ts'
import type { AppState } from '../state.ts'
import type { Rows } from './rows.ts'

/** What an event finds. */
export interface Scene {
  rows: Rows
  store: AppStore
  run: RunRecord
  isArabic: boolean
}

/** What an event leaves behind. All of it reaches the store in one change. */
export interface Outcome {
  rows?: Rows
  state?: Partial<AppState>
  notice?: Bilingual
  /** What follows once the store has changed. */
  after?: (store: AppStore) => void
}

export type Effect<T extends AgentEventType> = (scene: Scene, event: EventOf<T>) => Outcome
