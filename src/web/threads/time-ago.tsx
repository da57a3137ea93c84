import { formatTimeAgo } from "#web/account/time-ago.ts"
import { useClock } from "#web/api/hooks/use-clock.ts"

/** A component of its own, so that the clock renders only this text again and not the row around it. */
export const TimeAgo = ({ time }: { readonly time: string }) => formatTimeAgo(time, useClock().getTime())
