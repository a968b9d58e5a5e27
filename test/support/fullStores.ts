/*
 * Writes large stores of made-up text into a user-data folder and the `.varova` folder of a
 * workspace. One generator makes numbered items of a fixed text length; the stores take as many as
 * they need and add or drop fields. The wording is the same on each run and only the times change.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

const WORDS =
  'build server cache report module client release schema window editor layout folder branch worker review'.split(
    ' ',
  )

/** Fills all that the program learns of a user and a folder, up to the limits of each store. */
export function fillStores(userData: string, workspace: string): void {
  const notes = join(workspace, '.varova')
  // The folders must exist first, because `writeFileSync` creates none; `recursive` also accepts
  // those that are already there.
  for (const folder of [userData, notes]) mkdirSync(folder, { recursive: true })
  const save = (path: string, value: unknown) => writeFileSync(path, JSON.stringify(value))
  const now = Date.now()

  // Item 10 was last seen 10 ms and first seen 10 s before `now`, with a count of 1 + 10 % 9 = 2.
  // `firstSeen` is never later than `lastSeen`.
  const about = (topic: string, length = 210) => {
    const item = (_: unknown, n: number) => ({
      id: `${topic}-${n}`,
      text: sentence(`${topic} ${n}`, n, length),
      count: 1 + (n % 9),
      firstSeen: now - n * 1000,
      lastSeen: now - n,
    })
    return (count: number) => Array.from({ length: count }, item)
  }
  const texts = (topic: string) => about(topic, 70)(12).map(({ text }) => text)

  save(join(userData, 'dna.json'), {
    version: 1,
    profile: {
      name: 'Rana',
      role: 'engineer',
      expertise: texts('expertise'),
      languages: texts('languages'),
      likes: texts('likes'),
      dislikes: texts('dislikes'),
      styleNotes: texts('notes'),
    },
    patterns: about('pattern')(60).map((item) => ({ ...item, kind: 'workflow', confidence: 0.8 })),
    feedback: about('feedback')(40).map(({ text, lastSeen }) => ({
      ts: lastSeen,
      kind: 'preference',
      note: text,
    })),
    stats: { sessionsObserved: 900, factsRecorded: 4000, updatedAt: now },
  })
  save(join(notes, 'playbook.json'), {
    version: 900,
    updatedAt: now,
    worked: about('worked')(24),
    failed: about('failed')(24),
    preferences: about('preference')(24),
    recipes: about('recipe')(24),
    lastLearned: sentence('learned', 1, 200),
    sessionsObserved: 900,
  })
  // Four lists of 1024 texts at 210 characters make 860,160 characters, before ids, times and JSON
  // syntax.
  save(join(notes, 'memory-snapshot.json'), {
    version: 900,
    updatedAt: now,
    originalTask: sentence('first task', 1, 1100),
    recentTasks: about('task', 1100)(8).map(({ text }) => text),
    decisions: about('decision')(1024),
    filesTouched: about('src/file')(1024),
    preferences: about('wish')(1024),
    pendingSteps: about('step')(1024),
    sources: ['journal', 'playbook'],
  })
  writeFileSync(join(notes, 'skills-trusted'), '')
  save(join(notes, 'continuity.json'), {
    version: 900,
    updatedAt: now,
    scope: 'project',
    facts: about(
      'fact',
      1800,
    )(512).map((item) => ({
      ...item,
      kind: 'fact',
      scope: 'project',
      provenance: 'remember',
    })),
  })
}

/**
 * Walks through `WORDS` in steps of 1 + `from` % 5, then cuts to exactly `length`, even inside a
 * word. From 4 the step is 5, so 4, 9, 14 and 19 give module, editor, review and module again.
 */
function sentence(start: string, from: number, length: number): string {
  let text = start
  for (let at = from; text.length < length; at += 1 + (from % 5)) text += ` ${WORDS[at % WORDS.length]}`
  return text.slice(0, length)
}
