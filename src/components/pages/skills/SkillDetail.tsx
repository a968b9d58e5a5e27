/*
 * Loads one skill by its slug and shows it either as plain text or, when it may be changed, in the
 * form of SkillFields. Until there is a skill, the back button stands above a spinner, a not-found
 * note or a load failure. The loaded name, description and body become the draft from which the
 * form begins, and writeSkill takes the changed draft back to the bridge. The files beside the
 * skill are listed by path, and each is read when its button is pressed.
 */
import { ArrowLeft, FileText, X } from 'lucide-react'
import { useState } from 'react'
import { visibleText } from '../../../../shared/base/visibleText.ts'
import type { SkillDocument } from '../../../../shared/learned/skills.ts'
import { useLoad } from '../../../hooks/useLoad.ts'
import { useT, useText } from '../../../hooks/useT.ts'
import { forgetTyped } from '../../../hooks/useTyped.ts'
import { errorTextOf } from '../../../lib/errors.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { ask } from '../../../store/bridge.ts'
import { Button, IconButton } from '../../ui/Button.tsx'
import { EmptyState } from '../../ui/EmptyState.tsx'
import { SectionTitle, Stamp } from '../../ui/marks.tsx'
import { Spinner } from '../../ui/Spinner.tsx'
import { LoadFailure } from '../kit/ItemList.tsx'
import { PanelHeader } from '../kit/PanelHeader.tsx'
import { EDITOR } from './rules.ts'
import { SkillFields } from './SkillFields.tsx'
import { CLOSE } from './texts.ts'
import { writeSkill } from './write.ts'

interface SkillDetailProps {
  workspace: string
  slug: string
  /** It can be changed, not only read. */
  isEdited?: boolean
  onBack: () => void
}

/** One skill with all of its text and the files beside it. */
export function SkillDetail({ workspace, slug, isEdited = false, onBack }: SkillDetailProps) {
  const t = useT()
  const {
    data: skill,
    error,
    loading,
    reload,
  } = useLoad(() => ask('skillsRead', workspace, slug), [workspace, slug])
  // The order of the cases counts: while loading there is no error yet, so that is asked first. No
  // skill and no error after loading means that the slug was not found; an error gets a way to try
  // again.
  if (!skill)
    return (
      <>
        <BackButton onBack={onBack} />
        {loading ? (
          <div className="list-waiting">
            <Spinner size={18} />
          </div>
        ) : error === null ? (
          <EmptyState sub={t('skills.notFound')} />
        ) : (
          <LoadFailure error={error} onRefresh={reload} />
        )}
      </>
    )
  // The scope also decides where an edit is saved: a global skill stays global, and any other
  // scope is written as workspace.
  const { name, description, body, scope } = skill
  // The draft holds the texts as they were loaded, while the header and the read view pass them
  // through visibleText. Editing therefore starts from the stored characters and not from their
  // displayed form.
  const draft = { name, description, body }
  // The back button drops what was typed before it closes. A successful save goes straight to
  // onBack, because SkillFields has by then dropped it itself.
  function leave() {
    forgetTyped(EDITOR, draft)
    onBack()
  }
  const stamp = (
    <Stamp tone="acc" dir="ltr" title={t(`skills.scope.${scope}`)}>
      {scope}
    </Stamp>
  )
  return (
    <>
      <BackButton onBack={leave} />
      <PanelHeader
        title={visibleText(name)}
        description={visibleText(description) || '—'}
        meta={!isEdited && stamp}
      />
      {isEdited ? (
        <SkillFields
          begin={draft}
          onSave={(changed) => writeSkill(workspace, changed, scope === 'global' ? scope : 'workspace', slug)}
          onSaved={onBack}
        >
          {stamp}
        </SkillFields>
      ) : (
        <pre className="panel skill-text" dir="auto">
          {visibleText(body)}
        </pre>
      )}
      <Companions workspace={workspace} skill={skill} />
    </>
  )
}

export function BackButton({ onBack }: { onBack: () => void }) {
  const t = useT()
  return (
    <Button variant="ghost" className="skill-back" title={t('skills.back')} onClick={onBack}>
      <ArrowLeft size={14} className="points" aria-hidden />
      {t('skills.back')}
    </Button>
  )
}

/** Scripts and notes that the skill brings along. */
function Companions({ workspace, skill }: { workspace: string; skill: SkillDocument }) {
  const text = useText()
  const notify = useAppStore((s) => s.notify)
  // Null shows the list of paths; a file takes the place of that list until it is closed.
  const [file, setFile] = useState<{ path: string; text: string } | null>(null)
  // This return has to stay below the hooks, since React needs the same hooks to run on each
  // render.
  if (skill.files.length === 0) return null

  // Path and text are set together once the answer is there, so the list stays in view during the
  // read. A failed read is notified and leaves the view as it was.
  async function open(path: string) {
    try {
      setFile({ path, text: await ask('skillsReadFile', workspace, skill.slug, path, skill.scope) })
    } catch (error) {
      notify(errorTextOf(error) || String(error))
    }
  }

  return (
    <section className="skill-files">
      <SectionTitle no="02" title={<bdi dir="ltr">{file?.path ?? 'scripts · references · assets'}</bdi>}>
        {file && (
          <IconButton aria-label={text(CLOSE)} title={text(CLOSE)} onClick={() => setFile(null)}>
            <X size={14} aria-hidden />
          </IconButton>
        )}
      </SectionTitle>
      {file ? (
        <pre className="panel skill-text mono" dir="ltr">
          {visibleText(file.text)}
        </pre>
      ) : (
        <div className="skill-paths">
          {skill.files.map((path) => (
            <Button key={path} dir="ltr" onClick={() => void open(path)}>
              <FileText size={13} aria-hidden />
              <span>{path}</span>
            </Button>
          ))}
        </div>
      )}
    </section>
  )
}
