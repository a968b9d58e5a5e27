import type { AgentEvent } from '../../../shared/run/events.ts'
import type { ChatMessage, SessionRecord } from '../../../shared/session.ts'
import { useAppStore } from '../../../src/store/appStore.ts'
import { flushStream } from '../../../src/store/run/stream.ts'
import { PAGE_DEFAULT_SETTINGS } from '../../../src/store/state.ts'
import { fakeBridge } from './fakeBridge.ts'

/** Opens an empty conversation in /w, with a model that can be called and an engine that takes every run. */
export function openConversation(more: Partial<SessionRecord> = {}): void {
  fakeBridge.answer({
    agentRun: () => undefined,
    agentAbort: () => undefined,
    saveSession: (record) => record,
  })
  useAppStore.setState({
    settings: { ...PAGE_DEFAULT_SETTINGS, providers: { anthropic: { apiKey: 'masked' } } },
    settingsLoaded: true,
    workspace: '/w',
    session: {
      id: 's1',
      title: 'New session',
      createdAt: 1,
      updatedAt: 1,
      messageCount: 0,
      totalTokens: 0,
      totalCostUsd: 0,
      messages: [],
      todos: [],
      ...more,
    },
  })
}

/** Lets the engine send these, and a display frame pass. */
export function receive(...events: AgentEvent[]): void {
  for (const event of events) useAppStore.getState().ingestAgentEvent(event)
  flushStream()
}

export const rows = (): ChatMessage[] => useAppStore.getState().session?.messages ?? []

/** The rows without what differs from one test to the next, and without whose words they hold. */
export const plainRows = (): Partial<ChatMessage>[] => rows().map(({ id, timestamp, from, ...row }) => row)
