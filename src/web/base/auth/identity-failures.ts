import { Predicate } from "effect"
import { PopupLoginFailed } from "./auth-adapter.ts"

const NAMED_FAILURES = new Set([
  "login_required",
  "consent_required",
  "mfa_required",
  "missing_refresh_token",
  "invalid_grant",
  "timeout",
])

/** The identity service is overloaded or failing. "request_error" is the SDK's own code, such as for an HTML page. */
const OUTAGES = new Set(["request_error", "server_error", "temporarily_unavailable", "too_many_requests"])

/** These only mean that nobody is signed in. */
export const EXPECTED_REFRESH_FAILURES: ReadonlySet<string> = new Set(["login_required", "missing_refresh_token"])

const textField = (value: unknown, name: string): string | undefined =>
  Predicate.hasProperty(value, name) && typeof value[name] === "string" ? value[name] : undefined

/** The identity service's own explanation, such as a request to verify the e-mail address. */
export const errorDescriptionOf = (failure: unknown): string | undefined => textField(failure, "error_description")

export const authFailureCode = (error: unknown): string => {
  if (!(error instanceof Error)) return "unknown"
  const code = textField(error, "error") ?? ""
  if (NAMED_FAILURES.has(code)) return code
  // The SDK renews tokens in a worker, which reports a failed request only by the browser's message.
  const isUnanswered = error instanceof TypeError || /fetch|Load failed/.test(error.message)
  return isUnanswered || OUTAGES.has(code) ? "network_error" : "unknown"
}

const POPUP_FAILED = "Popup login failed"

/** Distinguished by the SDK's error codes: importing its error classes would add the whole SDK to the first screen. */
export const toPopupLoginFailed = (error: unknown): PopupLoginFailed => {
  if (!(error instanceof Error)) return new PopupLoginFailed({ reason: "unknown", message: POPUP_FAILED })
  switch (textField(error, "error")) {
    case "cancelled":
      return new PopupLoginFailed({ reason: "cancelled", message: "Login popup was closed" })
    case "timeout":
      return new PopupLoginFailed({ reason: "timeout", message: "Login popup timed out" })
    case "popup_open":
      return new PopupLoginFailed({ reason: "blocked", message: "Popup was blocked by the browser" })
    default: {
      const description = errorDescriptionOf(error)
      const message = description === undefined ? error.message : description || POPUP_FAILED
      return new PopupLoginFailed({ reason: "unknown", message })
    }
  }
}
