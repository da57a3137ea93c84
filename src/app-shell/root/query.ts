import { useSearch } from "@tanstack/react-router"

export type Query = Readonly<Record<string, string | undefined>>

/**
 * A query's values are texts. The router's own reading takes each for JSON, which turns "true" and "1" into something
 * else and rounds a long code of digits.
 */
export const parseQuery = (text: string): Record<string, string> => {
  const params = new URLSearchParams(text)
  return Object.fromEntries([...params.keys()].map((key) => [key, params.get(key) ?? ""]))
}

export const stringifyQuery = (query: Readonly<Record<string, unknown>>): string => {
  const entries = Object.entries(query).filter(([, value]) => value !== undefined)
  const text = new URLSearchParams(entries.map(([key, value]) => [key, String(value)])).toString()
  return text === "" ? "" : `?${text}`
}

/** The query of the screen that is shown, which stays the same while the next one is still loading. */
export const useQuery = (): Query => useSearch({ strict: false })
