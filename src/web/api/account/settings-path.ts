import { SETTINGS_PATH } from "#contract/shell/navigation.ts"

export const isSettingsPath = (path: string): boolean => path === SETTINGS_PATH || path.startsWith(`${SETTINGS_PATH}/`)
