import type { CalendarProvider } from "#web/api/calendar/calendar-provider.ts"
import type { LoginMethod } from "#web/base/auth/login-method.ts"

export type LoginProvider = LoginMethod | "other"
export type ConnectionState = "connected" | "needs_reauth" | "not_connected"
type KnownState = ConnectionState | "unknown"

export const knownConnectionState = (state: ConnectionState | "loading" | "unavailable"): KnownState =>
  state === "loading" || state === "unavailable" ? "unknown" : state

interface Connections {
  readonly google: KnownState
  readonly microsoft: KnownState
}

/** A user holds one calendar at most, also while it needs a new consent. */
export const heldCalendar = ({ google, microsoft }: Connections): CalendarProvider | null | "unknown" => {
  if (google === "connected" || google === "needs_reauth") return "google-calendar"
  if (google === "unknown" || microsoft === "unknown") return "unknown"
  return microsoft === "not_connected" ? null : "microsoft-outlook"
}

type Offer = readonly [CalendarProvider, ...Array<CalendarProvider>]

export const calendarsOfferedForLogin = (login: LoginProvider): Offer => {
  if (login === "google") return ["google-calendar"]
  return login === "microsoft" ? ["microsoft-outlook"] : ["google-calendar", "microsoft-outlook"]
}

export type MicrosoftOffering = "on" | "off" | "unknown"

export const microsoftOffering = (flagsSettled: boolean, isFlagOn: boolean): MicrosoftOffering => {
  if (!flagsSettled) return "unknown"
  return isFlagOn ? "on" : "off"
}

export type CalendarChoice =
  | { readonly kind: "unknown" }
  | {
      readonly kind: "resolved"
      readonly held: CalendarProvider | null
      readonly connectTarget: CalendarProvider
      readonly offered: ReadonlyArray<CalendarProvider>
    }

export const UNKNOWN_CALENDAR_CHOICE: CalendarChoice = { kind: "unknown" }

const resolved = (held: CalendarProvider | null, offered: Offer): CalendarChoice => ({
  kind: "resolved",
  held,
  connectTarget: offered[0],
  offered,
})

interface ChoiceFacts extends Connections {
  readonly microsoftOffering: MicrosoftOffering
  readonly loginProvider: LoginProvider | null
}

export const chooseCalendarProvider = ({ loginProvider, ...facts }: ChoiceFacts): CalendarChoice => {
  const held = heldCalendar(facts)
  if (held === "unknown") return UNKNOWN_CALENDAR_CHOICE
  if (held !== null) return resolved(held, [held])
  if (loginProvider === null) return UNKNOWN_CALENDAR_CHOICE
  if (loginProvider !== "google" && facts.microsoftOffering === "unknown") return UNKNOWN_CALENDAR_CHOICE
  return resolved(
    null,
    facts.microsoftOffering === "on" ? calendarsOfferedForLogin(loginProvider) : ["google-calendar"],
  )
}
