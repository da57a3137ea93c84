export interface AppRoute {
  readonly to: string
  readonly search?: Record<string, string>
  readonly hash?: string
}

const splitAtFirst = (text: string, separator: string): readonly [before: string, after: string] => {
  const at = text.indexOf(separator)
  return at < 0 ? [text, ""] : [text.slice(0, at), text.slice(at + 1)]
}

/** The router takes a path, its query and its hash apart. */
export const parseAppPath = (path: string): AppRoute => {
  const [address, hash] = splitAtFirst(path, "#")
  const [to, query] = splitAtFirst(address, "?")
  return {
    to,
    ...(query !== "" && { search: Object.fromEntries(new URLSearchParams(query)) }),
    ...(hash !== "" && { hash }),
  }
}
