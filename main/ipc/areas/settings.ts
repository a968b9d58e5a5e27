import type { SETTINGS } from '../../../shared/bridge/settings.ts'
import { exportLogForPage, openLogsFolder } from '../../services/log/forPage.ts'
import { clearLog } from '../../services/log/log.ts'
import { readSettingsForPage, saveSettingsFromPage } from '../../services/settings/forPage.ts'
import type { Forwards } from '../forwards.ts'

export const settings: Forwards<typeof SETTINGS> = {
  getSettings: readSettingsForPage,
  saveSettings: saveSettingsFromPage,
  logsOpenFolder: openLogsFolder,
  logsExport: exportLogForPage,
  logsClear: clearLog,
}
