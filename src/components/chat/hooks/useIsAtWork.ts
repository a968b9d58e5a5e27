import type { ChatMessage } from '../../../../shared/session.ts'
import { useAppStore } from '../../../store/appStore.ts'

/** Whether the run that the row belongs to still goes on. What has no result by its end will never have one. */
export const useIsAtWork = ({ timestamp }: Pick<ChatMessage, 'timestamp'>): boolean =>
  useAppStore((s) => s.runStartedAt !== null && timestamp >= s.runStartedAt)
