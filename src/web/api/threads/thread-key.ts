const CALENDAR_KEY_PREFIX = "calendar:"
const GETTING_STARTED_KEY_PREFIX = "getting_started:"

/** The `externalKey` of the thread that every new user starts with. */
export const ONBOARDING_THREAD_KEY = `${GETTING_STARTED_KEY_PREFIX}onboarding`

export const calendarThreadKey = (calendarEventId: string): string => CALENDAR_KEY_PREFIX + calendarEventId

export const calendarEventIdFromThreadKey = (externalKey: string | null): string | null =>
  externalKey?.startsWith(CALENDAR_KEY_PREFIX) ? externalKey.slice(CALENDAR_KEY_PREFIX.length) || null : null

export const isOnboardingThreadKey = (externalKey: string | null): boolean => externalKey === ONBOARDING_THREAD_KEY
