export const CloneDialog = () => null
