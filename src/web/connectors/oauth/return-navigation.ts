import { SETTINGS_PATH } from "#contract/shell/navigation.ts"
import { parseAppPath } from "#web/desktop/links/app-path.ts"

/** Closing the settings usually goes back in history, where the consent page is now: so they close to Home. */
export const returnNavigation = (returnPath: string) => {
  const { search, to } = parseAppPath(returnPath)
  const toSettings = to === SETTINGS_PATH
  return {
    toSettings,
    navigation: { to, search: { ...search, ...(toSettings && { closeTo: "home" }) }, replace: true },
  }
}

/** With the label of a button that goes there. */
export const returnNavigationWithLabel = (returnPath: string) => {
  const { navigation, toSettings } = returnNavigation(returnPath)
  return { navigation, label: toSettings ? "Back to Settings" : "Continue" }
}
