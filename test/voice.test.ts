/*
 * Speaks into the program through a browser with a fake microphone and lets a local server play
 * the speech service. For each provider it records for a second, then checks the text in the
 * composer and the upload that the server heard. At the end the server is switched to an error,
 * which the page has to show.
 */
import { chmodSync, mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { buffer } from 'node:stream/consumers'
import { expect, test } from 'vitest'
import { findBrowser } from '../main/platform/chromium/find.js'
import { openProgram, startWith } from './support/browser/index.ts'

test('a spoken task becomes text at the caret, in the format that its provider takes', async () => {
  const speech = await startSpeechServer()
  const program = await openProgram({ env: { TAP_BROWSER: browserWithMicrophone() } })
  const { page, home } = program
  try {
    const folder = join(home, 'project')
    mkdirSync(folder)
    // The slash at the end must not be doubled: the path expected below is
    // `/v1/audio/transcriptions`.
    const entry = { apiKey: 'sk-voice', baseUrl: `${speech.url}/v1/` }
    for (const [provider, file] of [
      ['openai', 'audio.webm'],
      ['zai', 'audio.wav'],
    ]) {
      const settings = { recentPaths: [folder], providers: { openai: entry, zai: entry } }
      await startWith(page, { ...settings, voice: { asrProvider: provider, deviceId: '', autoSend: false } })
      await page.click('.composer-input')
      await page.type('now')
      await speak()
      // The server answers ` add tests ` with a space on both sides. After `now` exactly one space
      // may remain, and none at the end.
      await page.until(`document.querySelector('.composer-input').value === 'now add tests'`)
      const { path, body } = speech.heard.at(-1) ?? {}
      expect(path).toBe('/v1/audio/transcriptions')
      expect(body).toContain(`filename="${file}"`)
      // The body was decoded as latin1, one character for each byte, so this length counts bytes
      // and shows that sound was sent, not just the form around it.
      expect(body?.length).toBeGreaterThan(5000)
    }

    speech.answers(401, '{"error":{"message":"bad key"}}')
    await speak()
    await page.until(`document.body.textContent.includes('Voice input failed (HTTP 401 — bad key)')`)
  } finally {
    await program.end()
    speech.close()
  }

  async function speak(): Promise<void> {
    await page.click('[aria-label="Voice input"]')
    // The fake microphone beeps once a second, so stopping at once could send a recording without
    // a beep in it.
    await page.until(`document.querySelector('.voice-state time')?.textContent === '00:01'`)
    await page.click('[aria-label="Stop recording"]')
  }
})

/** It beeps once a second. */
function browserWithMicrophone(): string {
  const file = join(mkdtempSync(join(tmpdir(), 'microphone-')), 'browser')
  // `exec` puts the browser in the shell's place, so the program's child process is the browser
  // itself, and `"$@"` hands on the program's own arguments unchanged.
  writeFileSync(file, `#!/bin/sh\nexec "${findBrowser()}" --use-fake-device-for-media-stream "$@"\n`)
  chmodSync(file, 0o755)
  return file
}

async function startSpeechServer() {
  const heard: { path: string | undefined; body: string }[] = []
  let [status, answer] = [200, '{"text":" add tests "}']
  const server = createServer(async (request, response) => {
    heard.push({ path: request.url, body: (await buffer(request)).toString('latin1') })
    response.writeHead(status, { 'content-type': 'application/json' }).end(answer)
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    heard,
    // The handler reads both values when it answers, so a change holds for the requests that
    // follow.
    answers(code: number, text: string): void {
      ;[status, answer] = [code, text]
    },
    close: () => server.close(),
  }
}
