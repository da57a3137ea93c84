import type * as Amplitude from "@amplitude/analytics-browser"
import { API_BASE_URL } from "../runtime-configuration.ts"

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

export const loadEngagementPlugin = async (): Promise<Amplitude.Types.Plugin> => {
  const { plugin } = await import("@amplitude/engagement-browser")
  const guides = plugin({ serverUrl: `${API_BASE_URL}/amplitude-sdk`, cdnUrl: `${API_BASE_URL}/amplitude-cdn` })
  handOverNavigation()
  return guides
}
