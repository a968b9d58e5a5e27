export const SubagentDetail = () => null
