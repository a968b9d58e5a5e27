export const EditorPanel = () => null
