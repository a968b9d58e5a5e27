/*
 * Handles three uses: `list` prints the skills of the workspace, `on` or `off` changes the
 * setting, and no word tells the current state. Results are shown as an aside; a wrong word or a
 * missing folder gives only a notice.
 */
import type { AppStore } from '../../store/appStore.ts'
import { bridgeCall } from '../../store/bridge.ts'
import { showAside, wordsOf } from '../answer.ts'

/** Lists the skills, or says whether those of this folder reach the agent, and switches that. */
export async function run(store: AppStore, argument: string): Promise<void> {
  const { settings, notify } = store
  const t = wordsOf(store)
  const word = argument.toLowerCase()
  if (word === 'list') return list(store)
  if (word && word !== 'on' && word !== 'off') return notify(t('slash.skills.bad'))
  if (word) await trust(store, word === 'on')
  // `always` reads as on and `never` as off; an unset or other value becomes `ask`. The state is
  // printed only when no word was given, so the older `settings` taken before a switch doesn't
  // matter.
  const state = { always: 'on', never: 'off' }[settings.trustWorkspaceSkills ?? ''] ?? 'ask'
  const text = word
    ? t(`slash.skills.${word}`)
    : t('slash.skills.status', null, { state: t(`slash.skills.state.${state}`) })
  showAside(store, { title: '/skills', kind: 'skills', text })
}

async function trust({ workspace, updateSettings }: AppStore, isOn: boolean): Promise<void> {
  updateSettings({ trustWorkspaceSkills: isOn ? 'always' : 'never' })
  // Turning on also asks the bridge to trust the open folder; turning off changes the setting
  // alone.
  if (isOn && workspace) await bridgeCall('skillsTrust', workspace)
}

async function list(store: AppStore): Promise<void> {
  const { workspace, notify } = store
  const t = wordsOf(store)
  if (!workspace) return notify(t('slash.test.noWorkspace'))
  const answer = await bridgeCall('skillsList', workspace)
  // Anything but an array, a failed call's answer included, is listed as 0 skills.
  const skills = Array.isArray(answer) ? answer : []
  const title = t('slash.skills.listTitle', null, { n: skills.length })
  const lines = skills.map(
    ({ name, slug, description }) => `• ${name || slug || '?'} (${slug || '?'}) — ${description ?? ''}`,
  )
  const text = [title, ...(lines.length > 0 ? lines : [t('slash.skills.listEmpty')])].join('\n')
  showAside(store, { title, kind: 'skills', text })
}
