/*
 * Registers the page's handlers on a headless platform and compares their channels with the
 * declared ones; one that is missing, undeclared or shared by two requests fails the test.
 */
import { expect, test } from 'vitest'
import { QUIET, REQUESTS } from '../../shared/bridge/index.ts'
import { UNLISTED } from '../../shared/bridge/unlisted.ts'
import { createHeadlessPlatform } from '../platform/headless.ts'
import { setPlatform } from '../platform/index.ts'
import { answerPage } from './answers.ts'

test('whatever the page may ask is answered, on a channel of its own', () => {
  const desktop = createHeadlessPlatform()
  setPlatform(desktop)
  answerPage()
  const channels = Object.values({ ...REQUESTS, ...QUIET, ...UNLISTED })
  expect([...desktop.handlers.keys()].sort()).toEqual(channels.sort())
})
