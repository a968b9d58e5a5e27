export const PreviewPanel = () => null
