import type { PreviewHint } from '../../../shared/run/events.ts'
import type { DevStatus, PreviewStatus, PreviewTarget } from '../../../shared/workspace/preview.ts'
import { translatorFor } from '../../i18n/translator.ts'
import { cleanDevLogLine, devPreviewErrorReason, type PreviewError } from '../../lib/devLog.ts'
import { errorKeyFor, errorTextOf, extractErrorCode } from '../../lib/errors.ts'
import type { Slice } from '../appStore.ts'
import { ask, bridgeCall } from '../bridge.ts'
import { withPreview } from '../events/previewOpen.ts'
import { mayShowWork, notePreviewClosed } from '../run/preview.ts'
import type { AppState } from '../state.ts'

export interface PreviewActions {
  setPreviewOpen(open: boolean): void
  togglePreview(): void
  /** Shows what the user has typed as an address. */
  navigatePreview(text: string): void
  /** Reads what the preview's servers do, and takes an address from them where the user has chosen none. */
  refreshPreviewStatus(): Promise<void>
  /** Serves a folder or a file; the workspace by default. */
  startStaticPreview(target?: string): Promise<void>
  startDevPreview(runtime?: string): Promise<void>
  /** Brings forward what a finished run could be looked at with, if there is such a thing. */
  offerPreview(hint: PreviewHint): Promise<void>
  stopDevPreview(): Promise<void>
  dismissPreviewError(): void
}

export const previewSlice: Slice<PreviewActions> = (set, get) => {
  const isArabic = () => get().settings.language === 'ar'
  const fail = (reason: PreviewError['reason'], error?: unknown) =>
    set({
      previewOpen: true,
      previewError: { reason, ...(error !== undefined && { detail: previewErrorText(error, isArabic()) }) },
    })

  return {
    setPreviewOpen(previewOpen) {
      // Who leads elsewhere closes it too, whether it was open or not. That is no wish of the user.
      if (previewOpen !== get().previewOpen) notePreviewClosed(!previewOpen)
      set({ previewOpen })
      if (!previewOpen) return
      if (!get().workspace) fail('noWorkspace')
      void get().refreshPreviewStatus()
    },
    togglePreview: () => get().setPreviewOpen(!get().previewOpen),

    navigatePreview(text) {
      const address = text.trim()
      if (!address) return
      const local = /^(localhost|\d{1,3}(\.\d{1,3}){3}(?!\d))/.test(address)
      set({
        previewUrl: local ? `http://${address}` : address,
        // Without it, the address would be taken for one that another workspace has left behind.
        previewWs: get().workspace,
        previewSource: 'user',
        previewError: null,
      })
    },

    async refreshPreviewStatus() {
      const status = await bridgeCall('previewStatus')
      if (!status) return
      set({ previewStatus: { ...status, dev: { ...status.dev, lines: lastLines(status.dev) } } })
      set((s) => chooseAddress(s, status))
    },

    async startStaticPreview(target = get().workspace) {
      if (!target) return fail('noWorkspace')
      try {
        const answer = await ask('previewStaticStart', target)
        if (!answer.ok) return fail('startFailed', answer.error)
        const { workspace } = get()
        set({
          previewOpen: true,
          previewUrl: answer.url,
          previewWs: workspace,
          previewSource: 'static',
          previewError: null,
        })
        await get().refreshPreviewStatus()
      } catch (error) {
        fail('startFailed', error)
      }
    },

    async startDevPreview(runtime = 'npm') {
      const { workspace } = get()
      if (!workspace) return fail('noWorkspace')
      set({ previewOpen: true, previewWs: workspace, previewError: null })
      try {
        const answer = await ask('previewDevStart', workspace, runtime)
        if (!answer.ok) return fail(devPreviewErrorReason(answer.error), answer.error)
        // The address follows once the server has told it.
        set({ previewSource: 'dev' })
        await get().refreshPreviewStatus()
      } catch (error) {
        fail('startFailed', error)
      }
    },

    async offerPreview(hint) {
      // A changed script may belong to a library, which has nothing to look at.
      const folder = get().workspace
      const targets = (await bridgeCall('previewTargets', folder)) ?? []
      const isThere = hint.kind === 'artifact' || targets.some((target) => isMeant(target, hint, folder))
      if (!isThere || get().workspace !== folder || !mayShowWork(get())) return
      set((now) => withPreview(now, { ws: folder, previewHint: hint }))
    },

    async stopDevPreview() {
      await bridgeCall('previewDevStop')
      await get().refreshPreviewStatus()
    },

    dismissPreviewError: () => set({ previewError: null }),
  }
}

/** A folder without a page is a target too, for who wants to see what is in it. So is a script of any other kind. */
function isMeant({ kind, dir, runtime }: PreviewTarget, hint: PreviewHint, workspace: string): boolean {
  if (kind === 'dev') return hint.kind === 'dev' || runtime === undefined
  return hint.kind === 'static' && (kind === 'file' || (kind === 'static' && dir !== workspace))
}

/** Why a preview did not start, in the user's language. Empty when the page has no words for it and no code. */
export function previewErrorText(error: unknown, isArabic: boolean): string {
  const text = errorTextOf(error)
  const key = errorKeyFor(text)
  const code = extractErrorCode(text)
  if (!key && !code) return ''
  return translatorFor(isArabic)(key ?? 'preview.err.startFailed') + (code && ` (${code})`)
}

/** The cause of a failure stands further up than its last words. */
const KEPT_LINES = 14
const lastLines = ({ lines }: DevStatus): string[] =>
  (Array.isArray(lines) ? lines : []).slice(-KEPT_LINES).map(cleanDevLogLine).filter(Boolean)

type Address = Partial<Pick<AppState, 'previewUrl' | 'previewWs' | 'previewSource'>>

/** An address that the user typed, or that is served statically, stays while its workspace is open. */
function chooseAddress(
  { previewUrl, previewWs, previewSource, workspace }: AppState,
  status: PreviewStatus,
): Address {
  const { dev } = status
  const stale = previewUrl !== '' && previewWs !== workspace
  const devUrl =
    dev.running && previewWs === workspace && (previewSource === '' || previewSource === 'dev')
      ? dev.url
      : undefined
  if (previewUrl && !stale && (!devUrl || devUrl === previewUrl)) return {}
  const url =
    devUrl ||
    status.static.url ||
    dev.url ||
    dev.agentSources?.find(({ cwd }) => related(cwd, workspace))?.url
  if (url) return { previewUrl: url, previewWs: workspace, ...(url === devUrl && { previewSource: 'dev' }) }
  return stale ? { previewUrl: '', previewWs: '' } : {}
}

/** One folder is the other or lies inside it. */
function related(one: string, other: string): boolean {
  const [a, b] = [folderKey(one), folderKey(other)]
  return one !== '' && other !== '' && (a.startsWith(b) || b.startsWith(a))
}

const folderKey = (path: string): string => `${path.replaceAll('\\', '/').replace(/\/+$/, '').toLowerCase()}/`
