export const NewProjectDialog = () => null
