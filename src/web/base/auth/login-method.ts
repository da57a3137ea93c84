const LOGIN_METHODS = ["google", "microsoft", "email"] as const
export type LoginMethod = (typeof LOGIN_METHODS)[number]

export const LAST_LOGIN_METHOD_COOKIE = "tavrel_last_login_method"
const LIFETIME_SECONDS = 365 * 24 * 60 * 60

export const rememberLoginMethod = (method: LoginMethod): void => {
  try {
    document.cookie = `${LAST_LOGIN_METHOD_COOKIE}=${method};path=/;max-age=${LIFETIME_SECONDS};SameSite=Lax`
  } catch {
    // Without cookies the login page only shows no hint.
  }
}

export const readLastLoginMethod = (): LoginMethod | null => {
  try {
    const entry = document.cookie.split("; ").find((text) => text.startsWith(`${LAST_LOGIN_METHOD_COOKIE}=`))
    return LOGIN_METHODS.find((method) => method === entry?.split("=")[1]) ?? null
  } catch {
    return null
  }
}

const METHOD_OF_CONNECTION = new Map<string, LoginMethod>([
  ["google-oauth2", "google"],
  ["auth0", "email"],
  ["waad", "microsoft"],
  ["windowslive", "microsoft"],
])

/** The identity service's user ids begin with the kind of connection that they came through. */
export const loginProviderFromUserId = (providerUserId: string): LoginMethod | "other" => {
  const separator = providerUserId.indexOf("|")
  return (separator > 0 && METHOD_OF_CONNECTION.get(providerUserId.slice(0, separator))) || "other"
}
