import type * as Amplitude from "@amplitude/analytics-browser"
import type { TransportHttpRequest } from "@amplitude/engagement-browser"
import { API_BASE_URL } from "../runtime-configuration.ts"
import { isPrivateAddress } from "./private-address.ts"

type Navigate = (path: string) => void

let navigate: Navigate | undefined

/** The plugin loads late, before or after the app's shell has mounted: whichever comes second connects the two. */
const handOverNavigation = (): void => {
  if (navigate && "engagement" in window) window.engagement.setRouter(navigate)
}

export const setEngagementNavigation = (next: Navigate): void => {
  navigate = next
  handOverNavigation()
}

/** The guides choose what to show by the page's URL, which their requests report. */
const fetchOnPublicPage = ({ url, ...request }: TransportHttpRequest): Promise<Response> =>
  isPrivateAddress(window.location.pathname, window.location.search)
    ? Promise.reject(new Error("No guides are shown on a page with a private URL"))
    : fetch(url, request)

export const loadEngagementPlugin = async (): Promise<Amplitude.Types.Plugin> => {
  const { plugin } = await import("@amplitude/engagement-browser")
  const guides = plugin({
    serverUrl: `${API_BASE_URL}/amplitude-sdk`,
    cdnUrl: `${API_BASE_URL}/amplitude-cdn`,
    transport: { handleHttpRequest: fetchOnPublicPage },
  })
  handOverNavigation()
  return guides
}
