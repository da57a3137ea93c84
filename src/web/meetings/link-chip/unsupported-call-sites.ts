import { matchesSuffix, parseHttpUrl } from "#contract/common/url.ts"

interface CallSite {
  readonly site: string
  readonly hosts: ReadonlyArray<string>
  readonly pathPrefix?: string
}

/** Call services that Orvo can't attend. Their links are only counted, to learn which of them users need. */
export const UNSUPPORTED_CALL_SITES: ReadonlyArray<CallSite> = [
  { site: "slack_huddle", hosts: ["app.slack.com"], pathPrefix: "/huddle/" },
  { site: "discord", hosts: ["discord.gg", "discord.com"] },
  { site: "whereby", hosts: ["whereby.com"] },
  { site: "amazon_chime", hosts: ["chime.aws"] },
  { site: "bluejeans", hosts: ["bluejeans.com"] },
]

const isAt = ({ hostname, pathname }: URL, { hosts, pathPrefix = "" }: CallSite): boolean =>
  hosts.some((host) => matchesSuffix(hostname, host)) && pathname.startsWith(pathPrefix)

export const detectUnsupportedCallSite = (text: string): string | null => {
  for (const [link] of text.matchAll(/https?:\/\/[^\s<>"']+/gi)) {
    const url = parseHttpUrl(link)
    const found = url && UNSUPPORTED_CALL_SITES.find((site) => isAt(url, site))
    if (found) return found.site
  }
  return null
}
