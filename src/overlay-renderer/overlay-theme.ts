import type { Theme } from "#contract/shell/desktop-preferences.ts"

export const applyOverlayTheme = (theme: Theme): void => {
  document.documentElement.classList.toggle("dark", theme === "dark")
  document.documentElement.style.colorScheme = theme
}
