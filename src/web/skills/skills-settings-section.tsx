export const SkillsSettingsSection = () => null
