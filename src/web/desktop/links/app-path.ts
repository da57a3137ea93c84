export interface AppRoute {
  readonly to: string
  readonly search?: Record<string, string>
  readonly hash?: string
}

const splitAtFirst = (text: string, separator: string): readonly [before: string, after: string] => {
  const at = text.indexOf(separator)
  return at < 0 ? [text, ""] : [text.slice(0, at), text.slice(at + 1)]
}

/** Splits an app path into the separate path, query and hash that the router takes. */
export const parseAppPath = (path: string): AppRoute => {
  const [address, hash] = splitAtFirst(path, "#")
  const [to, query] = splitAtFirst(address, "?")
  return {
    to,
    ...(query !== "" && { search: Object.fromEntries(new URLSearchParams(query)) }),
    ...(hash !== "" && { hash }),
  }
}
