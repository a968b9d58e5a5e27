import type { SETTINGS } from '../../../shared/bridge/settings.ts'
import { listEvidence, openProofsFolder } from '../../agent/gates/evidence.ts'
import { feedbackPath, feedbackToMarkdown, listFeedback, saveFeedback } from '../../services/feedback.ts'
import { exportLogForPage, openLogsFolder } from '../../services/log/forPage.ts'
import { clearLog } from '../../services/log/log.ts'
import { exportProfile, importProfile } from '../../services/profile.ts'
import { readSettingsForPage, saveSettingsFromPage } from '../../services/settings/forPage.ts'
import type { Forwards } from '../forwards.ts'

export const settings: Forwards<typeof SETTINGS> = {
  getSettings: readSettingsForPage,
  saveSettings: saveSettingsFromPage,
  logsOpenFolder: openLogsFolder,
  logsExport: exportLogForPage,
  logsClear: clearLog,
  profileExport: () => exportProfile(),
  profileImport: (profile) => importProfile(profile),
  evidenceList: (limit) => listEvidence(typeof limit === 'number' ? limit : undefined),
  evidenceOpenFolder: openProofsFolder,
  feedbackSave: (entry) => saveFeedback(entry),
  feedbackList: listFeedback,
  feedbackPath,
  feedbackMarkdown: feedbackToMarkdown,
}
