/*
 * Serves the page's settings, logs, evidence, feedback and the export and import of a profile.
 * Export and import share learnedIn, which gives the profile service its access to the user model
 * and skills of one workspace. An import first needs agreement.
 */
import type { QUIET } from '../../../shared/bridge/quiet.ts'
import { PROFILE_DECLINED, type SETTINGS } from '../../../shared/bridge/settings.ts'
import { listEvidence, openProofsFolder } from '../../agent/gates/evidence.ts'
import { loadDNA, saveDNA } from '../../agent/memory/userModel/store.ts'
import { restoreSkill, skillsForProfile } from '../../agent/skills/ofProfile.ts'
import {
  feedbackPath,
  feedbackToMarkdown,
  listFeedback,
  openFeedbackFolder,
  saveFeedback,
} from '../../services/feedback.ts'
import { exportLogForPage, openLogsFolder } from '../../services/log/forPage.ts'
import { clearLog } from '../../services/log/log.ts'
import { exportProfile, importProfile, type LearnedParts } from '../../services/profile.ts'
import { readSettingsForPage, saveSettingsFromPage } from '../../services/settings/forPage.ts'
import { isProfileAgreed } from '../../services/settings/profilePowers.ts'
import type { Forwards } from '../forwards.ts'
import { textOf } from '../hub.ts'

export const settings: Forwards<typeof SETTINGS & typeof QUIET> = {
  getSettings: readSettingsForPage,
  saveSettings: saveSettingsFromPage,
  logsOpenFolder: openLogsFolder,
  logsExport: exportLogForPage,
  logsClear: clearLog,
  profileExport: (workspace) => exportProfile(learnedIn(textOf(workspace))),
  // The agreement is awaited before anything is imported. When it is refused, the page gets
  // PROFILE_DECLINED and importProfile is never called.
  profileImport: async (profile, workspace) =>
    (await isProfileAgreed(profile))
      ? importProfile(profile, learnedIn(textOf(workspace)))
      : { ok: false, error: PROFILE_DECLINED },
  // Only a real number passes; the text '10' counts as no limit.
  evidenceList: (limit) => listEvidence(typeof limit === 'number' ? limit : undefined),
  evidenceOpenFolder: openProofsFolder,
  feedbackSave: (entry) => saveFeedback(entry),
  feedbackList: listFeedback,
  feedbackPath,
  feedbackOpenFolder: openFeedbackFolder,
  feedbackMarkdown: feedbackToMarkdown,
}

/**
 * Functions and not values, so nothing is read or written until the profile service calls for it.
 * Restoring the user model takes no workspace: what is imported becomes the user's own, and not
 * the folder's.
 */
const learnedIn = (workspace: string): LearnedParts => ({
  dna: () => loadDNA(workspace),
  skills: () => skillsForProfile(workspace),
  restoreDna: saveDNA,
  restoreSkill: (skill) => restoreSkill(workspace, skill),
})
