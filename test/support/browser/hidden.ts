/*
 * Gives the tests of one file a hidden browser with a fresh temporary profile and registers the
 * clean-up with vitest, so callers need not end it themselves.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll } from 'vitest'
import { findBrowser } from '../../../main/platform/chromium/find.js'
import { type HiddenBrowser, hiddenBrowser } from '../../../main/platform/hidden/browser.ts'
import { removeProfile } from './removeProfile.ts'

/** Hidden pages for the tests of one file. */
export function hiddenPages(): HiddenBrowser & { profile: string } {
  const profile = mkdtempSync(join(tmpdir(), 'hidden-'))
  const browser = hiddenBrowser(findBrowser, () => profile)
  // Registered during the call, so hiddenPages belongs at the top of a test file or in a describe,
  // not inside a test.
  afterAll(async () => {
    // The browser ends first, since it may still write to the profile while it runs.
    await browser.end()
    await removeProfile(profile)
  })
  return { ...browser, profile }
}
