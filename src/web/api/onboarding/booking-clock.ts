export const ONBOARDING_CALL_MINUTES = 45
export const ONBOARDING_JOIN_WINDOW_MINUTES = 2

const MINUTE_MS = 60_000

export const bookingEndsAt = (startsAt: string): string =>
  new Date(Date.parse(startsAt) + ONBOARDING_CALL_MINUTES * MINUTE_MS).toISOString()

/** The difference to add to this computer's clock, which may be wrong, to get the backend's time. */
export const serverClockOffset = (serverNow: string, arrivedAt: number): number => Date.parse(serverNow) - arrivedAt

/** `now` is the backend's time. */
export const bookingPhase = (
  { endsAt, startsAt }: { readonly startsAt: string; readonly endsAt: string },
  now: number,
): "upcoming" | "joinable" | "over" => {
  if (now >= Date.parse(endsAt)) return "over"
  return now >= Date.parse(startsAt) - ONBOARDING_JOIN_WINDOW_MINUTES * MINUTE_MS ? "joinable" : "upcoming"
}
