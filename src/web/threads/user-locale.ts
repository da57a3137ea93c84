/** The assistant manages without either value, so one that the browser won't tell is simply left out. */
const orNull = (read: () => string | undefined): string | null => {
  try {
    return read() || null
  } catch {
    return null
  }
}

export const resolveUserTimezone = (): string | null => orNull(() => Intl.DateTimeFormat().resolvedOptions().timeZone)

export const resolveUserLocale = (): string | null => orNull(() => navigator.language)
