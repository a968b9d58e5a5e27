/*
 * Loads the flows of the open workspace along with suggestions for new ones, and lets the user
 * write, run and delete them. A single draft drives the editor: the new button, a suggestion and a
 * row's edit button each set it, and closing clears it. Saving, deleting and useFlowRuns share one
 * reload, which fetches both the list and the suggestions. Run state is kept apart from the list
 * and matched to the rows by flow id.
 */
import './texts.ts'
import { Plus, Workflow } from 'lucide-react'
import { useState } from 'react'
import { isRecord } from '../../../../shared/base/isRecord.ts'
import type { FlowRecord } from '../../../../shared/learned/flows.ts'
import { useLoad } from '../../../hooks/useLoad.ts'
import { useNumerals, useT, useText } from '../../../hooks/useT.ts'
import { forgetTyped } from '../../../hooks/useTyped.ts'
import { twoDigits } from '../../../lib/format/twoDigits.ts'
import { MOD_KEY } from '../../../lib/platform.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { ask } from '../../../store/bridge.ts'
import { Button } from '../../ui/Button.tsx'
import { EmptyState } from '../../ui/EmptyState.tsx'
import { Kbd, SectionTitle } from '../../ui/marks.tsx'
import { ItemList } from '../kit/ItemList.tsx'
import { PanelHeader } from '../kit/PanelHeader.tsx'
import { FlowEditor } from './FlowEditor.tsx'
import { FlowRow } from './FlowRow.tsx'
import { UNREADABLE } from './texts.ts'
import { useFlowRuns } from './useFlowRuns.ts'
import { draftOf, EDITOR, type FlowDraft } from './validate.ts'

/** Prompts that the user has saved, each a click away from the conversation. */
export function FlowsPanel() {
  const t = useT()
  const text = useText()
  const digits = useNumerals()
  const workspace = useAppStore((s) => s.workspace)
  // The chat offers to save one, too: once that is settled there may be another.
  const offered = useAppStore((s) => s.flowSuggest)
  // Null means that the editor is closed. While a draft is set, the new button is off and the
  // suggestions are hidden, but the rows can still be edited. The editor is keyed by the draft's
  // id, so moving to another flow mounts a fresh form instead of reusing the old state.
  const [draft, setDraft] = useState<FlowDraft | null>(null)
  const list = useLoad(async () => {
    const flows: unknown = await ask('flowsList', workspace)
    // An answer that is no list becomes a load error, and is thus not mistaken for having no
    // flows.
    if (!Array.isArray(flows)) throw new Error(text(UNREADABLE))
    // Entries without an id are dropped, because the id is the React key, the key into the runs
    // and what a delete sends.
    return flows.filter((flow): flow is FlowRecord => isRecord(flow) && Boolean(flow.id))
  }, [workspace, offered])
  // Loaded separately, so a failure here merely leaves out the suggestions and the list still
  // appears.
  const info = useLoad(() => ask('flowsInfo', workspace), [workspace, offered])
  // What has become a flow is suggested no longer.
  const reload = () => {
    list.reload()
    info.reload()
  }
  const { runs, current, run, forget } = useFlowRuns(reload)

  const flows = list.data ?? []
  const begin = () => setDraft(draftOf('', workspace))
  // Copies just the four fields that the form edits; run count and last run stay out of the draft.
  const edit = ({ id, name, prompt, scope }: FlowRecord) => setDraft({ id, name, prompt, scope })
  function close() {
    // Has to come before the draft is cleared, as the draft tells which typed values to drop. This
    // runs after a save as well as on cancel, so the next opening starts from the draft it is
    // given.
    if (draft) forgetTyped(EDITOR, draft)
    setDraft(null)
  }
  // True only after a load that succeeded and found nothing. While loading, or after an error,
  // data or error rules it out and the list section is shown, whose ItemList receives the whole
  // load state.
  const isEmpty = list.data?.length === 0 && list.error === null
  return (
    <div className="page">
      <PanelHeader
        eyebrow="05 / FLOWS"
        title={t('flows.title')}
        description={t('flows.lede')}
        actions={
          <Button variant="primary" title={t('flows.new')} disabled={draft !== null} onClick={begin}>
            <Plus size={14} aria-hidden />
            {t('flows.new')}
          </Button>
        }
      />
      <Comparison />
      <GateNote flows={flows} />
      {!draft && <Suggestions texts={info.data?.suggestionTexts} onPick={setDraft} />}
      {draft && (
        <FlowEditor key={draft.id ?? ''} begin={draft} flows={flows} onSaved={reload} onClose={close} />
      )}
      {isEmpty ? (
        !draft && <NoFlows onBegin={begin} />
      ) : (
        <section aria-label={t('flows.list.title')}>
          <SectionTitle title={t('flows.list.title')}>
            <span className="hint">{list.data ? digits(twoDigits(flows.length)) : '··'}</span>
          </SectionTitle>
          <ItemList of={list} empty={t('flows.empty.title')}>
            {(flow) => (
              <FlowRow
                key={flow.id}
                no={digits(twoDigits(flows.indexOf(flow) + 1))}
                flow={flow}
                runs={runs[flow.id]}
                isRunning={current === flow.id}
                onRun={(replayed) => void run(flow, replayed)}
                onEdit={() => edit(flow)}
                onDeleted={() => {
                  // The page's runs of a deleted flow are not part of the list, so reloading alone
                  // would leave them behind.
                  forget(flow.id)
                  reload()
                }}
              />
            )}
          </ItemList>
        </section>
      )}
    </div>
  )
}

/**
 * The kickers are shown as written in either language; name and body are text keys. The name is
 * also the React key and has to differ between entries.
 */
const KINDS = [
  { kicker: 'A — INTERACTIVE', name: 'flows.compare.flow', body: 'flows.compare.flowBody' },
  { kicker: 'B — AUTONOMOUS', name: 'flows.compare.job', body: 'flows.compare.jobBody' },
]

function Comparison() {
  const t = useT()
  return (
    <section className="panel flow-kinds" aria-label={t('flows.compare.title')}>
      {KINDS.map(({ kicker, name, body }) => (
        <div key={name}>
          <span className="eyebrow">
            <bdi>{kicker}</bdi>
          </span>
          <h3>{t(name)}</h3>
          <p>{t(body)}</p>
        </div>
      ))}
      <p className="hint">{t('flows.compare.note')}</p>
    </section>
  )
}

/** What keeps flows from running now. */
function GateNote({ flows }: { flows: readonly FlowRecord[] }) {
  const t = useT()
  const hasSession = useAppStore((s) => s.session !== null)
  const workspace = useAppStore((s) => s.workspace)
  // A missing folder matters only if some flow is bound to a workspace. With global flows alone,
  // no folder is needed and there is no note.
  const missesFolder = !workspace && flows.some(({ scope }) => scope === 'workspace')
  // A missing session comes first: with neither session nor folder, the note speaks of the
  // session. The folder is mentioned only once a session exists.
  if (hasSession && !missesFolder) return null
  return (
    <p role="status" className="banner is-warn">
      <span>{t(hasSession ? 'flows.gate.workspace' : 'flows.gate.session')}</span>
    </p>
  )
}

interface SuggestionsProps {
  /**
   * Left unknown because it comes straight from the bridge's answer; the check for an array below
   * decides whether it is used.
   */
  texts: unknown
  onPick: (draft: FlowDraft) => void
}

/** What the user has asked for again and again. */
function Suggestions({ texts, onPick }: SuggestionsProps) {
  const t = useT()
  const digits = useNumerals()
  const workspace = useAppStore((s) => s.workspace)
  // Also covers the time before the answer has come, when the texts are undefined. Each text
  // becomes the key of its button, so the texts are expected to differ.
  if (!Array.isArray(texts) || texts.length === 0) return null
  return (
    <section className="flow-suggestions" aria-label={t('flows.suggest.title')}>
      <SectionTitle title={t('flows.suggest.title')}>
        <span className="hint">{digits(twoDigits(texts.length))}</span>
      </SectionTitle>
      <p className="hint">{t('flows.suggest.body')}</p>
      <div>
        {texts.map((text) => (
          <Button key={text} title={text} onClick={() => onPick(draftOf(text, workspace))}>
            <Plus size={13} aria-hidden />
            <bdi>{text}</bdi>
          </Button>
        ))}
      </div>
    </section>
  )
}

/**
 * Stands in for the whole list section, and only while no draft is open, so it gives way to the
 * form as soon as the button is pressed. The shortcut is set left to right to keep the order of
 * its keys on an Arabic page.
 */
function NoFlows({ onBegin }: { onBegin: () => void }) {
  const t = useT()
  return (
    <EmptyState
      icon={<Workflow size={26} strokeWidth={1.4} aria-hidden />}
      title={t('flows.empty.title')}
      sub={t('flows.empty.body')}
    >
      <Button onClick={onBegin}>
        <Plus size={14} aria-hidden />
        {t('flows.empty.cta')}
      </Button>
      <span dir="ltr">
        <Kbd>{MOD_KEY}</Kbd> <Kbd>K</Kbd>
      </span>
    </EmptyState>
  )
}
