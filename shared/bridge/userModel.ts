import type { DnaStats, UserDNA } from '../learned/userModel.ts'
import { request } from './member.ts'

/** What the program has learned about its user. */
export const USER_MODEL = {
  dnaGet: request<(workspace?: string) => UserDNA>('plm:dna:get'),
  dnaUpdate: request<(input: unknown) => { ok: boolean }>('plm:dna:update'),
  dnaFeedback:
    request<(kind: string, note: string, context?: unknown) => { ok: boolean }>('plm:dna:feedback'),
  dnaClear: request<(scope: string, workspace?: string) => unknown>('plm:dna:clear'),
  dnaStats: request<(workspace?: string) => DnaStats>('plm:dna:stats'),
  dnaDismissSuggestion: request<(patternId: string) => { ok: true }>('plm:dna:dismissSuggestion'),
}
