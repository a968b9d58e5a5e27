import { isRecord } from '../../shared/base/isRecord.ts'
import type { PreviewEvent } from '../../shared/workspace/preview.ts'
import { MENU } from '../commands/find.ts'
import { runCommand } from '../commands/run.ts'
import { isolated } from '../i18n/translator.ts'
import { coalesced } from '../lib/coalesced.ts'
import { showLastingToast, showToast } from '../lib/toasts.ts'
import { hearWindowEvent } from '../lib/windowEvents.ts'
import type { AppStore, Slice } from './appStore.ts'
import { bridge, bridgeCall, bridgeSubscribe } from './bridge.ts'
import { foldSubagentEvent } from './conversation/subagents.ts'
import { tellLesson } from './learned/tellLesson.ts'
import { readActiveRun } from './run/activeRun.ts'
import { flushStream } from './run/stream.ts'
import { saveFaultOf } from './saving.ts'
import { inLanguage, tell } from './tell.ts'
import { lastOpen } from './workspace/lastOpen.ts'
import { previewErrorText } from './workspace/preview.ts'

export interface InitActions {
  /** Brings a fresh page to work. To be called once: what it listens to stays subscribed. */
  init(): Promise<void>
}

export const initSlice: Slice<InitActions> = (set, get) => ({
  async init() {
    await Promise.all([
      // Without them the page starts with the defaults, and saves nothing over the stored ones.
      get()
        .reloadSettings()
        .catch((error) => {
          get().applyDoc()
          showLastingToast({
            severity: 'error',
            title: saveFaultOf(get, UNREAD, error),
            actionLabel: inLanguage(get, { en: 'Try again', ar: 'حاول مجدداً' }),
            onAction: () => location.reload(),
          })
        }),
      bridgeCall('listSessions').then((sessions) => set({ sessions: sessions ?? [] })),
    ])
    set({ resumableRun: readActiveRun() })

    get().restoreUnsaved()
    listen(set, get)
    void get().loadJobs()
    const open = lastOpen()
    const [latest] = get().settings.recentPaths
    if (latest) await get().openWorkspace(latest)
    // Loaded anew in the same window, the page goes on where it was.
    if (open)
      await get()
        .openSession(open)
        .catch(() => {})

    // Whoever has settings that cannot be read is no newcomer.
    const { settings, settingsLoaded } = get()
    if (settingsLoaded && settings.onboardingDone !== true) set({ onboardingOpen: true })
    else if (!get().workspace) set({ onboardingOpen: false })
    set({ booted: true })
  },
})

const UNREAD = {
  en: 'Your settings could not be read, and no change of them is kept now',
  ar: 'تعذّرت قراءة إعداداتك، ولن يُحفظ أي تغيير لها الآن',
}

function listen(set: Parameters<typeof initSlice>[0], get: () => AppStore): void {
  const { onAgentEvent, onPreviewEvent, onMenu } = bridge
  if (!onAgentEvent || !onPreviewEvent || !onMenu) throw new Error('The bridge tells of no events.')
  const refreshPreview = coalesced(() => get().refreshPreviewStatus())

  // The window is being closed, and what came last has not been saved yet.
  addEventListener('beforeunload', () => {
    flushStream()
    void get().saveSessionNow()
    get().flushSettings()
    get().flushUsageSave()
    get().keepUnsaved()
  })
  // Another program may have written meanwhile.
  addEventListener('focus', () => void get().filesChanged())
  onAgentEvent((event) => get().ingestAgentEvent(event))
  onPreviewEvent((event) => {
    const detail = previewFailure(event)
    if (detail !== undefined) {
      const text = previewErrorText(detail, get().settings.language === 'ar')
      set({ previewOpen: true, previewError: { reason: 'startFailed', detail: text } })
    }
    // A server that prints a hundred lines must not be asked a hundred times.
    void refreshPreview()
  })
  onMenu((action) => void runCommand(MENU[action], get()))
  hearWindowEvent('varova:open-settings', (asked) => get().setSettings(true, asked?.section || 'general'))

  bridgeSubscribe('onTermBlocked', ({ cmd }) =>
    showToast({
      severity: 'error',
      title: inLanguage(get, { en: `Blocked command: ${cmd}`, ar: `أمر محظور: ${isolated(cmd)}` }),
      actionLabel: inLanguage(get, { en: 'Allow once', ar: 'اسمح مرة' }),
      duration: 8000,
      onAction() {
        void bridgeCall('termAllowOnce', cmd)
        tell(get, 'Allowed once — re-run the command', 'سُمح مرة واحدة — أعد تشغيل الأمر')
      },
    }),
  )
  bridgeSubscribe('onTermWarn', ({ cmd }) =>
    showToast({
      severity: 'warn',
      title: inLanguage(get, { en: `Command warning: ${cmd}`, ar: `تحذير أمر: ${isolated(cmd)}` }),
      duration: 2600,
    }),
  )
  bridgeSubscribe('onFsBlock', ({ path = '' }) =>
    showToast({
      severity: 'error',
      title: inLanguage(get, {
        en: `Write blocked outside workspace: ${path}`,
        ar: `كتابة محظورة خارج مساحة العمل: ${isolated(path)}`,
      }),
    }),
  )

  bridgeSubscribe('onDnaEvent', ({ type, payload }) => {
    if (type === 'updated' || type === 'refined') void get().loadDna()
    if (type === 'refined' && isRecord(payload)) tellOfSkill(get, payload)
    if (type === 'skills-trust' && isRecord(payload)) askForTrust(set, get, payload)
    if (type === 'suggestion' && isRecord(payload) && typeof payload.text === 'string' && payload.text) {
      const { text, patternId } = payload
      set({ dnaSuggestion: { text, ...(typeof patternId === 'string' && { patternId }) } })
    }
  })
  bridgeSubscribe('onSessionChanged', (id) => void get().sessionChanged(id))
  bridgeSubscribe('onApprovalAnswered', (id) => get().approvalAnswered(id))
  bridgeSubscribe('onMessageQueued', (message) => get().messageQueued(message))
  bridgeSubscribe('onMcpHealth', ({ id }) => {
    // The main half has added it by itself.
    if (!get().settings.mcpServers.some((server) => server.id === id))
      void get()
        .reloadSettings()
        .catch(() => {})
  })
  bridgeSubscribe('onPlaybookEvent', ({ type, payload }) => {
    if (type === 'learned' && isRecord(payload)) set({ lastPlaybookLearning: tellLesson(get, payload) })
    void get().loadPlaybook()
  })
  bridgeSubscribe('onSubagentsEvent', (event) => set((s) => foldSubagentEvent(s, event)))
}

/** Written after a run, by the agent alone. */
function tellOfSkill(get: () => AppStore, { name, version }: Record<string, unknown>): void {
  const isNew = version === 1
  if (typeof name === 'string' && isNew)
    tell(get, `Skill saved: ${name}`, `حُفظت مهارة جديدة: ${isolated(name)}`)
  else if (typeof name === 'string') tell(get, `Skill improved: ${name}`, `حُسّنت المهارة: ${isolated(name)}`)
  void get().loadSkills()
}

/** The question stays, and the user is called for it once. It may not be the open folder's by then. */
function askForTrust(
  set: Parameters<typeof initSlice>[0],
  get: () => AppStore,
  { workspace: folder, isKnown }: Record<string, unknown>,
): void {
  if (typeof folder !== 'string') return
  if (get().workspace === folder) set({ skillsTrustNeeded: true })
  if (isKnown) return
  showLastingToast({
    title: inLanguage(get, {
      en: 'This folder brings skills and notes of its own.',
      ar: 'يحمل هذا المجلد مهارات وملاحظات خاصة به.',
    }),
    actionLabel: inLanguage(get, { en: 'Review', ar: 'مراجعة' }),
    onAction: () => void review(),
  })

  async function review(): Promise<void> {
    if (get().workspace !== folder) {
      await get().openWorkspace(folder as string)
      // It is gone: nobody shall trust the one that is open in its place.
      if (get().workspace !== folder) return
      set({ skillsTrustNeeded: true })
    }
    get().openView('skills')
  }
}

/** What the event tells of a failure; nothing when it tells of none. */
function previewFailure(event: PreviewEvent): string | undefined {
  if (!('state' in event) || event.state !== 'error') return undefined
  return event.error || event.lines?.slice(-3).join(' ') || ''
}
