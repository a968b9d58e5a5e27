export const TerminalPanel = () => null
