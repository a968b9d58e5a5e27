import { create, type StoreApi } from 'zustand'
import { type ApprovalActions, approvalSlice } from './conversation/approvals.ts'
import { type GuidanceActions, guidanceSlice } from './conversation/guidance.ts'
import { type MessageActions, messageSlice } from './conversation/messages.ts'
import { type RunActions, runSlice } from './conversation/runs.ts'
import { type SessionActions, sessionSlice } from './conversation/sessions.ts'
import { type SubagentActions, subagentSlice } from './conversation/subagents.ts'
import { type UsageLogActions, usageLogSlice } from './conversation/usageLog.ts'
import { type EventActions, eventSlice } from './events/ingest.ts'
import { type InitActions, initSlice } from './init.ts'
import { type LearningActions, learningSlice } from './learned/learning.ts'
import { type SkillActions, skillSlice } from './learned/skills.ts'
import { type ScheduleActions, scheduleSlice } from './schedule.ts'
import { type ModelActions, modelSlice } from './settings/model.ts'
import { type SettingsActions, settingsSlice } from './settings/settings.ts'
import { type AppState, startState } from './state.ts'
import { type ViewActions, viewSlice } from './view.ts'
import { type CheckpointActions, checkpointSlice } from './workspace/checkpoints.ts'
import { type EditorActions, editorSlice } from './workspace/editor.ts'
import { type GitActions, gitSlice } from './workspace/git.ts'
import { type PreviewActions, previewSlice } from './workspace/preview.ts'
import { type TerminalActions, terminalSlice } from './workspace/terminal.ts'
import { type UnsavedActions, unsavedSlice } from './workspace/unsaved.ts'
import { type WorkspaceActions, workspaceSlice } from './workspace/workspace.ts'

// A slice joins in two places: its actions in this type, its function in the store below.
export type AppStore = AppState &
  Reach &
  InitActions &
  SettingsActions &
  ViewActions &
  WorkspaceActions &
  EditorActions &
  UnsavedActions &
  GitActions &
  SessionActions &
  TerminalActions &
  PreviewActions &
  CheckpointActions &
  ScheduleActions &
  LearningActions &
  SubagentActions &
  SkillActions &
  ModelActions &
  MessageActions &
  RunActions &
  GuidanceActions &
  EventActions &
  ApprovalActions &
  UsageLogActions

/** For what is handed the store as it was at one moment, such as a command: the values of now, and a change of them. */
interface Reach {
  now(): AppStore
  change(change: Partial<AppState> | ((store: AppStore) => Partial<AppState>)): void
}

/** The actions of one concern. A slice reaches the others through `get`. */
export type Slice<Actions> = (set: StoreApi<AppStore>['setState'], get: () => AppStore) => Actions

/** All that more than one component needs to know. Components read it by selector and call its actions. */
export const useAppStore = create<AppStore>()((set, get) => ({
  ...startState(),
  now: get,
  change: set,
  ...initSlice(set, get),
  ...settingsSlice(set, get),
  ...viewSlice(set, get),
  ...workspaceSlice(set, get),
  ...editorSlice(set, get),
  ...unsavedSlice(set, get),
  ...gitSlice(set, get),
  ...sessionSlice(set, get),
  ...terminalSlice(set, get),
  ...previewSlice(set, get),
  ...checkpointSlice(set, get),
  ...scheduleSlice(set, get),
  ...learningSlice(set, get),
  ...subagentSlice(set, get),
  ...skillSlice(set, get),
  ...modelSlice(set, get),
  ...messageSlice(set, get),
  ...runSlice(set, get),
  ...guidanceSlice(set, get),
  ...eventSlice(set, get),
  ...approvalSlice(set, get),
  ...usageLogSlice(set, get),
}))
