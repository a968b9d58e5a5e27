export const WhatsNewDialog = () => null
