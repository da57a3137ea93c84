import type { ClientPlatform } from "../client-identity.ts"

export type EventProperties = Readonly<Record<string, unknown>>

export interface AnalyticsProfile {
  readonly email?: string | undefined
  readonly organizationId?: string | undefined
  readonly signupDate?: Date | undefined
  readonly activationStatus?: string | undefined
  readonly workspaceCount?: number | undefined
  readonly contentItemCount?: number | undefined
  readonly daysActive?: number | undefined
  readonly orvoVersion?: string | undefined
  readonly clientPlatform?: ClientPlatform | undefined
  readonly shellVersion?: string | undefined
}

/** No operation blocks or throws, so a failure of analytics never affects the user. */
export interface Analytics {
  readonly trackEvent: (name: string, properties?: EventProperties) => void
  readonly identify: (userId: string, profile: AnalyticsProfile) => void
  readonly page: (route: string, queryParams?: Readonly<Record<string, string>>) => void
  readonly flush: () => void
  /** Lets the backend join its logs to an analytics session. */
  readonly getCorrelationHeaders: () => Record<string, string>
}

const silent: Analytics = {
  trackEvent: () => {},
  identify: () => {},
  page: () => {},
  flush: () => {},
  getCorrelationHeaders: () => ({}),
}

let registered = silent

export const getAnalytics = (): Analytics => registered

/** Called once at start-up if analytics is configured. Returns the function that unregisters it. */
export const registerAnalytics = (analytics: Analytics): (() => void) => {
  registered = analytics
  return () => {
    registered = silent
  }
}
