import { create, type StoreApi } from 'zustand'
import { type ApprovalActions, approvalSlice } from './approvals.ts'
import { type CheckpointActions, checkpointSlice } from './checkpoints.ts'
import { type EditorActions, editorSlice } from './editor.ts'
import { type EventActions, eventSlice } from './events/ingest.ts'
import { type GitActions, gitSlice } from './git.ts'
import { type GuidanceActions, guidanceSlice } from './guidance.ts'
import { type InitActions, initSlice } from './init.ts'
import { type LearningActions, learningSlice } from './learning.ts'
import { type MessageActions, messageSlice } from './messages.ts'
import { type ModelActions, modelSlice } from './model.ts'
import { type PreviewActions, previewSlice } from './preview.ts'
import { type RunActions, runSlice } from './runs.ts'
import { type ScheduleActions, scheduleSlice } from './schedule.ts'
import { type SessionActions, sessionSlice } from './sessions.ts'
import { type SettingsActions, settingsSlice } from './settings.ts'
import { type SkillActions, skillSlice } from './skills.ts'
import { type AppState, startState } from './state.ts'
import { type SubagentActions, subagentSlice } from './subagents.ts'
import { type TerminalActions, terminalSlice } from './terminal.ts'
import { type UnsavedActions, unsavedSlice } from './unsaved.ts'
import { type UsageLogActions, usageLogSlice } from './usageLog.ts'
import { type ViewActions, viewSlice } from './view.ts'
import { type WorkspaceActions, workspaceSlice } from './workspace.ts'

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
