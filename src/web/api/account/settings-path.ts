import { SETTINGS_PATH } from "#contract/navigation.ts"

export const isSettingsPath = (path: string): boolean => path === SETTINGS_PATH || path.startsWith(`${SETTINGS_PATH}/`)
