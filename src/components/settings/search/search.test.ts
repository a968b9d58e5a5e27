/*
 * Runs searchSettings against the real index, so these cases hold the wording of the entries as
 * well as the matching. The first table checks the full list of ids in index order, the second
 * only the section of the first hit, and the last test goes over the index itself.
 */
import { expect, test } from 'vitest'
import '../../../../test/support/page/fakeBridge.ts'
import { SETTINGS_SEARCH_INDEX, searchSettings } from './search.ts'

const found = (query: string) => searchSettings(query).map(({ id }) => id)

test.each([
  [' LANG ', ['general.language', 'appearance.language', 'voice.language']],
  ['429', ['agent.maxRetries', 'agent.failover']],
  ['wiki', ['library.wiki']],
  ['plugin', ['plugins.section', 'plugins.import']],
  ['مزود', ['models.provider', 'models.apiKeys']],
  ['المزود', ['models.apiKeys']],
  ['   ', []],
  ['zz', []],
])('"%s" finds %j', (query, ids) => {
  expect(found(query)).toEqual(ids)
})

// What people ask, by the word that they would type.
test.each([
  ['spend', 'agent'],
  ['budget', 'agent'],
  ['ميزانية', 'agent'],
  ['always', 'approvals'],
  ['telemetry', 'privacy'],
  ['learn', 'memory'],
  ['bigger', 'general'],
  ['key', 'providers'],
  ['stop', 'shortcuts'],
])('Enter after "%s" opens %s', (query, section) => {
  expect(searchSettings(query)[0]?.section).toBe(section)
})

test('every entry has both labels and a few other words in both languages', () => {
  // Collects the offending entries rather than a yes or no, so a failure prints which ones they
  // are.
  const poor = SETTINGS_SEARCH_INDEX.filter(
    ({ en, ar, keywords }) =>
      !en || !/[؀-ۿ]/.test(ar) || keywords.length < 3 || !keywords.some((word) => /[؀-ۿ]/.test(word)),
  )
  expect(poor).toEqual([])
})
