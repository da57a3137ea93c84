import { pageOrigin } from "#web/base/page-origin.ts"
import { sentToDesktopMessage } from "../oauth/callback-messages.ts"
import { followOAuthBounce, resolveOAuthBounce } from "../oauth/oauth-bounce.ts"
import { type CallbackView, failed, received, WAITING } from "../oauth/use-oauth-return.ts"

export const INVALID_CALLBACK_ORIGIN_TEXT = "Invalid OAuth callback origin."

/** A calendar's OAuth state ends with a bar and the origin that started the flow. */
export const stateOriginSuffix = (state: string | undefined): string | null =>
  state?.split("|").slice(1).join("|") || null

const VENDOR_LABELS = { google: "Google", microsoft: "Outlook Calendar" }

/** Passes a return on, with its whole query, to the origin that started the flow. Null when that is this one. */
export const bounceCalendarReturn = (vendor: keyof typeof VENDOR_LABELS, query: string): CallbackView | null => {
  const forwardParams = new URLSearchParams(query)
  const logLabel = `${vendor} OAuth callback`
  const bounce = resolveOAuthBounce({
    encodedOrigin: stateOriginSuffix(forwardParams.get("state") ?? undefined),
    currentOrigin: pageOrigin(),
    callbackRoute: `auth/${vendor}/callback`,
    forwardParams,
    logLabel,
  })
  if (bounce.kind === "same-origin") return null
  if (bounce.kind === "reject" || !followOAuthBounce(bounce, logLabel)) return failed(INVALID_CALLBACK_ORIGIN_TEXT)
  return bounce.isDesktop ? received(sentToDesktopMessage(VENDOR_LABELS[vendor])) : WAITING
}
