export const Onboarding = () => null
