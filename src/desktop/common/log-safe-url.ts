import { NONE } from "./log-lines.ts"

export const UNPARSEABLE_URL = "<unparseable-url>"

/** What may be logged of a link: its host. Path and query can hold a token or name a meeting. */
export const logSafeUrl = (url: string): string => URL.parse(url)?.host ?? UNPARSEABLE_URL

export const hostOf = (link: string | null): string => (link === null ? NONE : logSafeUrl(link))
