export const UsageSettingsSection = () => null
