import { useSearch } from "@tanstack/react-router"

export type Query = Readonly<Record<string, string | undefined>>

/**
 * Query values are plain strings. The router's default parser reads each as JSON, which changes the type of "true" and
 * "1" and rounds a long numeric code.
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

/** The query of the screen that is shown. It doesn't change while the next screen is still loading. */
export const useQuery = (): Query => useSearch({ strict: false })
