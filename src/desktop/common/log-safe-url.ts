export const UNPARSEABLE_URL = "<unparseable-url>"

/** What may be logged of a link: its host. Path and query can hold a token or name a meeting. */
export const logSafeUrl = (url: string): string => URL.parse(url)?.host ?? UNPARSEABLE_URL
