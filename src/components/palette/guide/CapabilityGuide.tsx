/*
 * Lays out a modal guide in five numbered sections: capabilities, slash commands, tool profiles,
 * playbook and setup. The words come from the text tables and are put into the reader's language
 * as they are drawn; the command section also asks the store which commands exist. Closing by the
 * button or by the modal itself ends in the same store action. A ref callback on the body moves
 * the focus to the first button of the dialog around it.
 */
import { Boxes, Compass, KeyRound, type LucideIcon, SlidersHorizontal } from 'lucide-react'
import type { ReactNode } from 'react'
import { isThere } from '../../../commands/run.ts'
import { COMMANDS, type CommandId } from '../../../commands/table.ts'
import { useNumerals, useT, useText } from '../../../hooks/useT.ts'
import type { Bilingual } from '../../../i18n/dictionary.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { Button } from '../../ui/Button.tsx'
import { Modal } from '../../ui/Modal.tsx'
import { SectionTitle, Stamp } from '../../ui/marks.tsx'
import { PURPOSES } from './catalogue.ts'
import { GUIDE, GUIDE_CAPABILITIES, PLAYBOOK_PILLS, TOOL_PROFILES } from './texts.ts'

/** What the program can do, on one sheet. */
export function CapabilityGuide() {
  const t = useT()
  const text = useText()
  // The modal is open for as long as this component is drawn, so it goes away only when the parent
  // stops drawing it. The section numbers are written by hand in reading order; a section put in
  // between means renumbering those after it.
  return (
    <Modal
      open
      onClose={close}
      width={920}
      z={88}
      ariaLabel={text(GUIDE.title)}
      title={<span className="eyebrow">{text(GUIDE.eyebrow)}</span>}
      footer={
        <>
          <span className="guide-foot">
            {t('app.name')} · {text(GUIDE.escape)}
          </span>
          <Button variant="primary" onClick={close}>
            {text(GUIDE.done)}
          </Button>
        </>
      }
    >
      <div className="guide" ref={focusClose}>
        <header>
          <p className="eyebrow">
            <Compass size={13} aria-hidden /> {text(GUIDE.kicker)}
          </p>
          <h1>{text(GUIDE.title)}</h1>
          <p>{text(GUIDE.lede)}</p>
          <Stamp tone="acc">{text(GUIDE.stamp)}</Stamp>
        </header>
        <Capabilities />
        <Commands />
        <Profiles />
        <Section no="04" title={GUIDE.playbook} note={GUIDE.playbookNote}>
          <ul className="guide-pills">
            {PLAYBOOK_PILLS.map((pill) => (
              <li key={pill.en} className="chip">
                {text(pill)}
              </li>
            ))}
          </ul>
        </Section>
        <Setup />
      </div>
    </Modal>
  )
}

/**
 * Reads the store when called, so it needs no hook and can serve both as the modal's handler and
 * as the button's.
 */
const close = () => useAppStore.getState().setGuide(false)

/** It comes first, so that a reader can leave at once, and Tab goes on from the top. */
const focusClose = (guide: HTMLElement | null) =>
  guide?.closest('[role="dialog"]')?.querySelector('button')?.focus()

interface SectionProps {
  /**
   * A string, because the leading zero of '01' is part of what is shown.
   */
  no: string
  title: Bilingual
  note?: Bilingual
  children: ReactNode
}

/**
 * The translated title serves twice, as the visible heading and as the accessible name of the
 * region.
 */
function Section({ no, title, note, children }: SectionProps) {
  const text = useText()
  return (
    <section aria-label={text(title)}>
      <SectionTitle no={no} title={text(title)} />
      {note && <p>{text(note)}</p>}
      {children}
    </section>
  )
}

function Capabilities() {
  const text = useText()
  // The English title is the React key in either language, so switching the language keeps the
  // same cards. Two cards must not share it.
  return (
    <Section no="01" title={GUIDE.capabilities}>
      <ul className="guide-cards">
        {GUIDE_CAPABILITIES.map(({ icon: Icon, title, body }) => (
          <li key={title.en} className="aurora-panel">
            <Icon size={16} strokeWidth={1.7} aria-hidden />
            <strong>{text(title)}</strong>
            <p>{text(body)}</p>
          </li>
        ))}
      </ul>
    </Section>
  )
}

/** A word that leads nowhere yet is not told of. */
function Commands() {
  const text = useText()
  // A snapshot without a subscription: a change in the store does not by itself redraw this list.
  const store = useAppStore.getState()
  // Object.entries widens the keys to string, which is why the ids are cast back. The filter works
  // on single commands, so a group keeps its heading even if none of its commands passes.
  return (
    <Section no="02" title={GUIDE.commands} note={GUIDE.commandsNote}>
      <div className="guide-commands">
        {PURPOSES.map(({ title, commands }) => (
          <div key={title.en}>
            <h3>{text(title)}</h3>
            <dl>
              {Object.entries(commands)
                .filter(([id]) => isThere(id as CommandId, store))
                .map(([id, purpose]) => (
                  <div key={id}>
                    <dt>
                      <Word id={id as CommandId} />
                    </dt>
                    <dd>{text(purpose)}</dd>
                  </div>
                ))}
            </dl>
          </div>
        ))}
      </div>
    </Section>
  )
}

/**
 * Shows the word from the command table, not the id. The fixed direction keeps the slash in front
 * of the word in Arabic too. A command without a word would read '/undefined', so only ids that
 * have one belong here.
 */
const Word = ({ id }: { id: CommandId }) => <code dir="ltr">/{COMMANDS[id].slash}</code>

function Profiles() {
  const text = useText()
  const digits = useNumerals()
  // The count is the key of its card, so the profiles must differ in it. The tip stands directly
  // behind the word, and its text brings the space between them.
  return (
    <Section no="03" title={GUIDE.profiles} note={GUIDE.profilesNote}>
      <ul className="guide-cards guide-profiles">
        {TOOL_PROFILES.map(({ name, count, note }) => (
          <li key={count} className="aurora-panel">
            <strong>{text(name)}</strong>
            <b>{digits(count)}</b>
            <p>{text(note)}</p>
          </li>
        ))}
      </ul>
      <p>
        <Word id="profile" />
        {text(GUIDE.profilesTip)}
      </p>
    </Section>
  )
}

function Setup() {
  const text = useText()
  // An ordered list, because the steps follow one another: first a key, then a model, then a
  // profile. The first lead is plain text, while the other two are words that can be typed.
  return (
    <Section no="05" title={GUIDE.setup}>
      <ol className="guide-steps">
        <Step icon={KeyRound} lead={<strong>{text(GUIDE.key)}</strong>} note={GUIDE.keyNote} />
        <Step icon={Boxes} lead={<Word id="switchModel" />} note={GUIDE.modelNote} />
        <Step icon={SlidersHorizontal} lead={<Word id="profile" />} note={GUIDE.profileNote} />
      </ol>
    </Section>
  )
}

/**
 * JSX drops the line break between lead and note, so the note itself has to begin with a space;
 * otherwise the two run together.
 */
function Step({ icon: Icon, lead, note }: { icon: LucideIcon; lead: ReactNode; note: Bilingual }) {
  const text = useText()
  return (
    <li>
      <Icon size={15} strokeWidth={1.7} aria-hidden />
      <span>
        {lead}
        {text(note)}
      </span>
    </li>
  )
}
