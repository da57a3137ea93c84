import { Schema } from "effect"
import { GOOGLE_CALENDAR_SCOPE, MICROSOFT_CALENDAR_SCOPE } from "#contract/session/desktop-auth.ts"

/** One use of a calendar connection: its name, and the scopes that it needs. */
export const CalendarIntegration = Schema.Struct({ name: Schema.String, scopes: Schema.Array(Schema.String) })
export type CalendarIntegration = typeof CalendarIntegration.Type

export const GOOGLE_INTEGRATION_SCOPES = { "google-calendar": [GOOGLE_CALENDAR_SCOPE] } as const

export const MICROSOFT_INTEGRATION_SCOPES = {
  "microsoft-calendar": [MICROSOFT_CALENDAR_SCOPE, "offline_access"],
} as const

/** Checks the scopes too: Google lets the user untick scopes on its consent page, so being connected isn't enough. */
export const holdsIntegration = (
  connection: { readonly connected: boolean; readonly grantedScopes: ReadonlyArray<string> },
  { scopes }: CalendarIntegration,
): boolean =>
  connection.connected && scopes.length > 0 && scopes.every((scope) => connection.grantedScopes.includes(scope))
