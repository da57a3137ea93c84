export const PersonalityPane = () => null
