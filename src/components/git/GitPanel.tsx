export const GitPanel = () => null
