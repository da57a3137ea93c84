export const REDACTED = "<redacted>"
export const REDACTED_PATH_SEGMENT = "[redacted]"

export const SENSITIVE_URL_PARAMS: ReadonlyArray<string> = [
  "access_token",
  "accesstoken",
  "refresh_token",
  "refreshtoken",
  "id_token",
  "idtoken",
  "client_secret",
  "auth_token",
  "api_key",
  "apikey",
  "password",
  "signature",
  "secret",
  "token",
  "state",
  "code",
  "pwd",
  "key",
  "sig",
  "auth",
  "recall_api_key",
  "recallapikey",
]

/** Outside a URL, these are ordinary annotations: `state=paused`, `code=EPIPE`. */
const EVERYDAY_NAMES = new Set(["code", "state", "key", "auth", "sig"])
export const SENSITIVE_KV_NAMES = SENSITIVE_URL_PARAMS.filter((name) => !EVERYDAY_NAMES.has(name))

const SENSITIVE_HEADERS = [
  "cookie",
  "set-cookie",
  "authorization",
  "proxy-authorization",
  "x-api-key",
  "x-auth-token",
  "x-csrf-token",
  "x-recall-api-key",
]

const anyOf = (names: ReadonlyArray<string>) => `(?:${names.join("|")})`
const anyCase = (source: string) => new RegExp(source, "gi")

const CREDENTIAL_PATH = /(\/invitations\/by-token\/|\/dictation\/stream\/)[^/?#\s'"\\]+/gi

/** Applied in this order. The first group of a match is kept; the rest is the secret. */
const SECRETS: ReadonlyArray<RegExp> = [
  // Any URL parameter but the dates of a request, because it may also be what a user typed into a search. Some texts are
  // masked twice, so a value that is already masked is skipped.
  anyCase(String.raw`([?&#](?!(?:start|end)=)[\w.~%+-]+=)(?!${REDACTED})[^&\s"'<>)\]\\]*`),
  // A JSON web token, or the beginning of one.
  /()\beyJ[\w-]+(?:\.[\w-]*){0,2}/g,
  /\b(bearer\s+)[\w.~+/-]{16,}=*/gi,
  // A JSON field. If it was truncated before its closing quote, the rest of the line is masked.
  anyCase(String.raw`("${anyOf(SENSITIVE_URL_PARAMS)}"\s*:\s*")(?:[^"]*(?=")|.*)`),
  anyCase(String.raw`\b(${anyOf(SENSITIVE_HEADERS)}\s*:\s*)(?:"[^"]*"|'[^']*'|[^,\\\n]+)`),
  anyCase(String.raw`\b(${anyOf(SENSITIVE_KV_NAMES)}\s*=\s*)(?!${REDACTED})[^\s,;&"']+`),
  // The value that a decoding error quotes.
  /\b(actual\s+)"[^"]*"/gi,
]

export const redactCredentialPaths = (text: string): string =>
  text.replace(CREDENTIAL_PATH, `$1${REDACTED_PATH_SEGMENT}`)

export const redactCredentials = (text: string): string =>
  SECRETS.reduce((masked, secret) => masked.replace(secret, `$1${REDACTED}`), redactCredentialPaths(text))

/** A proxy setting can carry `user:password@`, with or without a scheme before it. */
export const redactProxy = (text: string): string =>
  redactCredentials(
    text.replace(/\/\/[^/@\s]+@/g, `//${REDACTED}@`).replace(/(^|\s)[^\s/@]+:[^\s/@]+@/g, `$1${REDACTED}@`),
  )
