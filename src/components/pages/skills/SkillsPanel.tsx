/*
 * Runs the skills page, where one state decides whether the list, the form for a new skill or a
 * single skill is in view. Toolbar changes the search text and Library filters by it, so the panel
 * holds it for both. A skill that was created, imported or duplicated goes through show, which
 * opens it and reloads the store's skills. Library watches those store skills and asks the bridge
 * for its own list again when they change.
 */
import './texts.ts'
import { FolderInput, GraduationCap, Plus } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import type { SkillEntry } from '../../../../shared/learned/skills.ts'
import { useLoad } from '../../../hooks/useLoad.ts'
import { useNumerals, useT, useText } from '../../../hooks/useT.ts'
import { forgetTyped } from '../../../hooks/useTyped.ts'
import { errorTextOf } from '../../../lib/errors.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { ask, bridgeCall } from '../../../store/bridge.ts'
import { Button, IconButton } from '../../ui/Button.tsx'
import { EmptyState } from '../../ui/EmptyState.tsx'
import { SectionTitle } from '../../ui/marks.tsx'
import { ItemList } from '../kit/ItemList.tsx'
import { PanelHeader } from '../kit/PanelHeader.tsx'
import { SearchField } from '../kit/SearchField.tsx'
import { ConfidenceLadder } from './ConfidenceLadder.tsx'
import { Marketplace } from './Marketplace.tsx'
import { NewSkillForm } from './NewSkillForm.tsx'
import { OtherAgents } from './OtherAgents.tsx'
import { EDITOR, listedSkills, NEW_SKILL, SKILL_SCOPES, skillsIn } from './rules.ts'
import { BackButton, SkillDetail } from './SkillDetail.tsx'
import { SkillRow } from './SkillRow.tsx'
import { TrustBanner } from './TrustBanner.tsx'
import { EYEBROW, UNREADABLE } from './texts.ts'
import { duplicateSkill } from './write.ts'

/** What is open in place of the list. */
type Opened = { slug: string; isEdited?: boolean } | 'new' | null

/** Instructions that the agent loads when they fit: in the folder, in the user's own library, and shipped. */
export function SkillsPanel() {
  const t = useT()
  const text = useText()
  const workspace = useAppStore((s) => s.workspace)
  const loadSkills = useAppStore((s) => s.loadSkills)
  const [opened, setOpened] = useState<Opened>(null)
  // Kept in the panel, which stays mounted while a skill is open, so the search is still there on
  // the way back to the list.
  const [search, setSearch] = useState('')
  const close = () => setOpened(null)
  // Closing alone would not touch the typed text; it is dropped here under the same key and
  // starting draft that a new skill uses.
  function giveUpNew() {
    forgetTyped(EDITOR, NEW_SKILL)
    close()
  }

  // Opens the skill for reading, since isEdited is left out. The reload is not awaited, so the
  // skill appears without waiting for the list.
  function show(slug: string) {
    setOpened({ slug })
    void loadSkills()
  }

  if (opened === 'new')
    return (
      <div className="page">
        <BackButton onBack={giveUpNew} />
        <PanelHeader title={t('skills.new')} />
        <NewSkillForm workspace={workspace} onDone={show} />
      </div>
    )
  // The key makes React mount a fresh SkillDetail for another slug, so an opened companion file
  // does not carry over from one skill to the next.
  if (opened)
    return (
      <div className="page">
        <SkillDetail key={opened.slug} workspace={workspace} {...opened} onBack={close} />
      </div>
    )
  return (
    <div className="page skills-page">
      <PanelHeader
        eyebrow={text(EYEBROW)}
        title={t('rail.skills')}
        description={t('skills.desc')}
        meta={<Roots workspace={workspace} />}
      />
      <div className="skill-columns">
        <ConfidenceLadder />
        <div className="skill-library">
          <TrustBanner />
          <Toolbar
            search={search}
            onSearch={setSearch}
            onNew={() => setOpened('new')}
            workspace={workspace}
            onImported={show}
          />
          <Library workspace={workspace} search={search} onOpen={setOpened} onMade={show} />
          <p className="hint">{t('skills.hint')}</p>
        </div>
        <div className="skill-sources">
          <Marketplace workspace={workspace} />
          <OtherAgents workspace={workspace} />
        </div>
      </div>
    </div>
  )
}

/** Where the skills lie on the disk. */
function Roots({ workspace }: { workspace: string }) {
  const t = useT()
  const { data: roots } = useLoad(() => ask('skillsRoots', workspace), [workspace])
  // Covers the time before the answer as well as an answer without a global path: in both cases
  // nothing is drawn.
  if (typeof roots?.global !== 'string') return null
  return (
    <dl className="skill-roots">
      {(['workspace', 'global'] as const).map((scope) => (
        <div key={scope} title={roots[scope]}>
          <dt>{t(`skills.scope.${scope}`)}:</dt>
          <dd dir="ltr">{roots[scope]}</dd>
        </div>
      ))}
    </dl>
  )
}

interface ToolbarProps {
  workspace: string
  search: string
  onSearch: (search: string) => void
  onNew: () => void
  onImported: (slug: string) => void
}

function Toolbar({ workspace, search, onSearch, onNew, onImported }: ToolbarProps) {
  const t = useT()
  const notify = useAppStore((s) => s.notify)

  async function importFolder() {
    // A dialog that gives back no folder ends the import silently, because the user chose nothing
    // and there is nothing to report.
    const folder = await bridgeCall('openFolderDialog')
    if (!folder) return
    try {
      // An import goes to the global library, even while a workspace is open.
      const slug = await ask('skillsImportDir', workspace, folder, 'global')
      // Failure comes in two forms: an empty answer is reported here and ends without opening
      // anything, while a thrown error reaches the catch, which prefers the error's own text.
      notify(slug ? `${t('skills.imported')}: ${slug}` : t('skills.importFailed'))
      if (slug) onImported(slug)
    } catch (error) {
      notify(errorTextOf(error) || t('skills.importFailed'))
    }
  }

  return (
    <div className="skill-tools">
      <SearchField label={t('skills.searchPh')} value={search} onChange={onSearch} />
      <IconButton aria-label={t('skills.new')} title={t('skills.new')} onClick={onNew}>
        <Plus size={16} aria-hidden />
      </IconButton>
      <IconButton
        aria-label={t('skills.import')}
        title={t('skills.import')}
        onClick={() => void importFolder()}
      >
        <FolderInput size={16} aria-hidden />
      </IconButton>
    </div>
  )
}

interface LibraryProps {
  workspace: string
  search: string
  onOpen: (opened: Opened) => void
  /** A skill has come to the library. */
  onMade: (slug: string) => void
}

function Library({ workspace, search, onOpen, onMade }: LibraryProps) {
  const t = useT()
  const text = useText()
  const digits = useNumerals()
  const { notify, deleteSkill } = useAppStore.getState()
  // Read anew whenever the page or the agent has changed a skill.
  const known = useAppStore((s) => s.skills)
  // The stored skills are not used inside the load; they are named as a dependency so that a
  // change to them starts it again. An answer that is no list is turned into an error, because
  // otherwise it would pass for an empty library.
  const list = useLoad(async () => {
    const skills = skillsIn(await ask('skillsManagerList', workspace))
    if (!skills) throw new Error(text(UNREADABLE))
    return skills
  }, [workspace, known])
  // Stays without a value until the list has loaded, which keeps "not there yet" apart from an
  // empty array.
  const listed = list.data && listedSkills(list.data, search)

  // A builtin skill is forked by the bridge into the global library. Any other is copied by
  // duplicateSkill within its own scope, so a workspace skill named "Deploy" gives "Deploy (copy)"
  // in the same workspace.
  async function duplicate({ slug, scope }: SkillEntry) {
    if (scope === 'builtin') {
      const copy = await bridgeCall('skillsForkBuiltin', workspace, slug, 'global')
      notify(t(copy ? 'skills.forked' : 'skills.forkFailed'))
      // Returning here keeps builtin skills away from duplicateSkill, which accepts the user's own
      // scopes alone. The caller ignores the value.
      return copy && onMade(copy)
    }
    try {
      const copy = await duplicateSkill(workspace, slug, scope)
      notify(copy ? `${t('skills.duplicated')}: ${copy}` : t('skills.duplicateFailed'))
      if (copy) onMade(copy)
    } catch (error) {
      notify(`${t('skills.duplicateFailed')}: ${errorTextOf(error) || String(error)}`)
    }
  }

  // Gives a heading to the first row of each section and null to the rest, by comparing with the
  // row before. This relies on listedSkills having sorted by scope: for workspace, global, global,
  // builtin the headings stand above rows one, two and four. In an unsorted list a section would
  // get several headings.
  function headOf({ scope }: SkillEntry, before?: SkillEntry): ReactNode {
    if (before?.scope === scope) return null
    // Counts what the search has left in the section, not the whole library. The number beside the
    // title comes from the fixed scope order instead, so builtin is 03 even when it is the sole
    // section shown.
    const count = listed?.filter((skill) => skill.scope === scope).length
    return (
      <SectionTitle no={digits(`0${SKILL_SCOPES.indexOf(scope) + 1}`)} title={t(`skills.scope.${scope}`)}>
        <span className="hint">{digits(count)}</span>
      </SectionTitle>
    )
  }

  // A search without matches ends here too, since the list is already filtered. With an error set,
  // the code goes on to ItemList, so that a failure is not shown as an empty library.
  if (listed?.length === 0 && list.error === null)
    return (
      <EmptyState icon={<GraduationCap size={26} strokeWidth={1.4} aria-hidden />} sub={t('skills.empty')}>
        <Button variant="primary" onClick={() => onOpen('new')}>
          <Plus size={14} aria-hidden />
          {t('skills.new')}
        </Button>
      </EmptyState>
    )
  return (
    <ItemList
      of={{ ...list, data: listed }}
      empty={t('skills.empty')}
      rows={{ idOf: ({ slug }) => slug, height: 58, headOf }}
    >
      {(skill, isActive) => (
        <SkillRow
          skill={skill}
          isActive={isActive}
          onInspect={() => onOpen({ slug: skill.slug })}
          onEdit={() => onOpen({ slug: skill.slug, isEdited: true })}
          onDuplicate={() => void duplicate(skill)}
          onDelete={() => {
            const { slug, name, scope } = skill
            // The menu offers no delete for builtin skills; the check holds the same rule at the
            // call and narrows the scope to the user's own ones.
            if (scope !== 'builtin') void deleteSkill(slug, { name, scope })
          }}
        />
      )}
    </ItemList>
  )
}
