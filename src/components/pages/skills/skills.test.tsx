/*
 * Checks the pure rules for searching, copying and validating with plain data, then drives the
 * whole panel against a fake bridge. The panel tests press real buttons and compare the calls that
 * reach the bridge, so they cover the way from the form through writing to the arguments sent.
 * Each of them starts from the same workspace and list, and adds the answers it needs before it
 * renders.
 */
import { act, fireEvent, render, screen, within } from '@testing-library/react'
import { beforeEach, expect, test, vi } from 'vitest'
import type { SkillEntry, SkillScope } from '../../../../shared/learned/skills.ts'
import { fakeBridge } from '../../../../test/support/page/fakeBridge.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { copyName, isWhole, listedSkills } from './rules.ts'
import { SkillsPanel } from './SkillsPanel.tsx'

/**
 * The slug is derived from the name, so "Deploy checklist" gets "deploy-checklist" and the path
 * "/deploy-checklist/SKILL.md".
 */
const skill = (name: string, scope: SkillScope, description = ''): SkillEntry => {
  const slug = name.toLowerCase().replaceAll(' ', '-')
  return { slug, name, description, scope, path: `/${slug}/SKILL.md` }
}

test('a search looks at name, description and slug; sections keep their order', () => {
  // Each match comes from a different field: Review by its description, Deploy checklist by its
  // name, Ship by its slug alone. Zip matches nowhere. The input order differs from the expected
  // one, so the sorting is tested as well.
  const skills = [
    skill('Review', 'builtin', 'Before you deploy'),
    skill('Zip', 'global'),
    skill('Deploy checklist', 'global'),
    { ...skill('Ship', 'workspace'), slug: 'deploy-2' },
  ]
  expect(listedSkills(skills, ' Deploy ').map(({ name }) => name)).toEqual([
    'Ship',
    'Deploy checklist',
    'Review',
  ])
  // An empty query is contained in every text, so nothing is filtered out. Within the global
  // section the names decide, which puts Deploy checklist before Zip.
  expect(listedSkills(skills, '').map(({ name }) => name)).toEqual([
    'Ship',
    'Deploy checklist',
    'Zip',
    'Review',
  ])
})

// In the third row both names reduce to "deploy copy", because brackets count as spaces, so the
// first candidate is taken. In the last row the mark " (copy)" has 7 characters, which leaves 73
// of the 80 for the name.
test.each([
  ['Deploy', [], 'Deploy (copy)'],
  ['Deploy', ['Deploy (copy)'], 'Deploy (copy 2)'],
  ['Deploy', ['deploy copy'], 'Deploy (copy 2)'], // they would share a folder
  ['نشر', ['نشر (copy)'], 'نشر (copy 2)'],
  ['x'.repeat(80), [], `${'x'.repeat(73)} (copy)`], // what is longer is cut when it is saved
])('a copy of %s beside %j: %s', (name, taken, copy) => {
  expect(copyName(name, taken)).toBe(copy)
})

// Length is measured after trimming: " a " counts as 1 character where 2 are needed. The second
// text has 11 characters with its line breaks but 9 without them, one short of the limit.
test.each([
  [' a ', '1234567890', false],
  ['ab', '\n123456789\n', false],
  ['ab', '\n1234567890\n', true],
])('a skill %j with the text %j can be saved: %s', (name, body, can) => {
  expect(isWhole({ name, description: '', body })).toBe(can)
})

const SKILLS = [skill('Ship', 'workspace', 'How we ship'), skill('Review', 'builtin')]
/**
 * The async act lets the answers of the bridge arrive and render before the test goes on.
 */
const show = () => act(async () => void render(<SkillsPanel />))
const press = (name: string | RegExp) =>
  act(async () => void fireEvent.click(screen.getByRole('button', { name })))

beforeEach(() => {
  useAppStore.setState({ workspace: '/w' })
  fakeBridge.answer({ skillsManagerList: () => SKILLS, skillsList: () => SKILLS })
})

test('a skill that is edited keeps what the user has not touched', async () => {
  // A text of 30,009 characters, so that a body shortened anywhere between loading and saving
  // would fail the comparison below.
  const body = `${'line\n'.repeat(6000)}last line`
  fakeBridge.answer({
    skillsRead: () => ({ ...SKILLS[0], body, meta: {}, files: [] }),
    skillsSave: () => 'ship',
  })
  await show()
  const row = screen.getByRole('button', { name: 'Ship' })
  // The menu button exists while the row is active, so the row has to get the focus before it can
  // be pressed.
  act(() => row.focus())
  await press('More actions')
  await act(async () => screen.getByRole('menuitem', { name: 'Edit skill' }).click())
  fireEvent.change(screen.getByLabelText('Description'), { target: { value: 'Another' } })
  await press('Save skill')
  // Name and body return as they were loaded, with the description alone changed. No question is
  // expected, because the skill being edited is left out of the search for one of the same name.
  expect(fakeBridge.calls('skillsSave')).toEqual([
    ['/w', { name: 'Ship', description: 'Another', body }, 'workspace'],
  ])
  expect(screen.getByRole('button', { name: 'Ship' })).toBeTruthy()
})

test('a new skill replaces one of the same name only after a question', async () => {
  fakeBridge.answer({ skillsSave: () => 'ship', skillsRead: () => null })
  await show()
  await press('New skill')
  fireEvent.change(screen.getByLabelText('Skill name'), { target: { value: 'ship' } })
  fireEvent.change(screen.getByLabelText('Instructions'), { target: { value: 'Push it to the server.' } })
  // The typed "ship" equals the existing "Ship" apart from capitals, which is enough for the
  // question. Declining leaves the form open with its text, so the same button can be pressed
  // again below.
  const answer = vi.spyOn(window, 'confirm').mockReturnValue(false)
  await press('Save skill')
  expect(answer).toHaveBeenCalledWith('“Ship” exists. Replace it?')
  expect(fakeBridge.calls('skillsSave')).toEqual([])
  answer.mockReturnValue(true)
  await press('Save skill')
  expect(fakeBridge.calls('skillsSave')).toHaveLength(1)
})

test('a list that cannot be read is said to be unread; the folder is trusted from its banner', async () => {
  fakeBridge.answer({
    skillsManagerList: () => Promise.reject(new Error('no answer')),
    skillsTrust: () => ({ ok: true }),
  })
  useAppStore.setState({ skillsTrustNeeded: true })
  await show()
  expect(screen.getByText('no answer')).toBeTruthy()
  // A failed load must not look like a search without matches.
  expect(screen.queryByText(/No skills match/)).toBe(null)
  // The working answer has to be in place before the press, since the list is read again once the
  // folder is trusted.
  fakeBridge.answer({ skillsManagerList: () => SKILLS })
  await press('Trust workspace skills')
  expect(fakeBridge.calls('skillsTrust')).toEqual([['/w']])
  expect(screen.queryByText(/Trust this workspace/)).toBe(null)
  expect(screen.getByRole('button', { name: 'Ship' })).toBeTruthy()
})

test('what is removed from the marketplace is deleted from the library of all projects, after a question', async () => {
  const offer = { slug: 'review', name: 'Review', description: '', category: 'Code', installed: true }
  fakeBridge.answer({ skillsMarketplaceList: () => [offer], skillsDelete: () => true })
  const answer = vi.spyOn(window, 'confirm').mockReturnValue(true)
  await show()
  await press('Marketplace')
  const market = within(screen.getByRole('region', { name: 'Marketplace' }))
  await act(async () => market.getByRole('button', { name: 'Remove' }).click())
  expect(answer).toHaveBeenCalledWith('Delete the skill “Review”?')
  // The deletion names the global library, although a workspace is open and the list holds a
  // builtin skill with the same slug.
  expect(fakeBridge.calls('skillsDelete')).toEqual([['/w', 'review', 'global']])
})
