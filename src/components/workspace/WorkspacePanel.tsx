export const WorkspacePanel = () => null
