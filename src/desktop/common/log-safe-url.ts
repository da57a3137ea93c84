import { NONE } from "./log-lines.ts"

export const UNPARSEABLE_URL = "<unparseable-url>"

/** Only a link's host may be logged: its path and query can contain a token or identify a meeting. */
export const logSafeUrl = (url: string): string => URL.parse(url)?.host ?? UNPARSEABLE_URL

/** `logSafeUrl` for a link that may be missing. */
export const logSafeLink = (link: string | null): string => (link === null ? NONE : logSafeUrl(link))
