import type { Types } from "@amplitude/analytics-browser"
import { pageOrigin } from "../page-origin.ts"
import { API_BASE_URL, runtimeSetting } from "../runtime-configuration.ts"
import { removeLocalStorageItem } from "../storage/browser-storage.ts"
import { loadEngagementPlugin } from "./engagement-guides.ts"
import { isPrivateAddress } from "./private-address.ts"

/** The session replay can be stopped and started again. */
type PagePlugin = Types.Plugin & { readonly start?: () => Promise<void>; readonly stop?: () => void }

/** Loaders by plugin name. A failure is logged under that name. */
export type PagePlugins = Readonly<Record<string, () => Promise<PagePlugin>>>

/**
 * The vendor's dashboard decides which sessions are recorded, and nothing else: its other settings win over ours, and
 * could add the backend's responses and the page's console to a replay.
 */
const fetchSamplingSettings = async ({
  url,
  ...request
}: RequestInit & { readonly url: string }): Promise<Response> => {
  const response = await fetch(url, request)
  if (!response.ok) return response
  const { sr_sampling_config, sr_targeting_config } = (await response.json()).configs?.sessionReplay ?? {}
  return Response.json({ configs: { sessionReplay: { sr_sampling_config, sr_targeting_config } } })
}

const PAGE_PLUGINS: PagePlugins = {
  "session-replay plugin": async () => {
    const { sessionReplayPlugin } = await import("@amplitude/plugin-session-replay-browser")
    // While the vendor is slow, the library would apply all settings that an earlier release has stored.
    removeLocalStorageItem(`AMP_remote_config_${runtimeSetting("AMPLITUDE_API_KEY").slice(0, 10)}`)
    // Its worker can't resolve a URL without an origin.
    const origin = API_BASE_URL || pageOrigin()
    return sessionReplayPlugin({
      configServerUrl: `${origin}/amplitude-sr-cfg`,
      trackServerUrl: `${origin}/amplitude-sr`,
      storeType: "memory",
      useWebWorker: true,
      handleFetchConfig: fetchSamplingSettings,
      // The header holds the page's whole URL, also while the replay is being stopped because that URL is private.
      handleSendEvents: ({ headers, url, ...request }) =>
        fetch(url, { ...(request as RequestInit), headers: { ...headers, "X-Client-Url": pageOrigin() } }),
      // The pages show other people's conversations. A replay shows where a user clicks, not what they read or write.
      privacyConfig: {
        defaultMaskLevel: "conservative",
        maskAttributes: ["alt", "aria-label", "data-src", "href", "placeholder", "src", "srcset", "title", "value"],
        unmaskSelector: ["link"],
      },
    })
  },
  "engagement plugin": loadEngagementPlugin,
}

export const reportFailure = (step: string) => (error: unknown) =>
  console.error(`[instrumentation] ${step} failed`, error)

/** Runs the plugins that report the page's whole URL, but only while that URL holds nothing private. */
export const makePagePlugins = (plugins = PAGE_PLUGINS) => {
  const waiting = new Map(Object.entries(plugins))
  const added: Array<PagePlugin> = []
  let isPrivate = isPrivateAddress(window.location.pathname, window.location.search)
  let addToLibrary: ((plugin: PagePlugin) => { readonly promise: Promise<unknown> }) | undefined

  const addWaiting = (): void => {
    if (isPrivate || !addToLibrary) return
    const add = addToLibrary
    for (const [name, load] of waiting) {
      waiting.delete(name)
      load()
        .then((plugin) => {
          if (isPrivate) return void waiting.set(name, load)
          added.push(plugin)
          return add(plugin).promise
        })
        .catch(reportFailure(name))
    }
  }

  return {
    start: (add: NonNullable<typeof addToLibrary>): void => {
      addToLibrary = add
      addWaiting()
    },
    onAddressChange: (path: string, query: string): void => {
      const wasPrivate = isPrivate
      isPrivate = isPrivateAddress(path, query)
      if (isPrivate === wasPrivate) return
      for (const plugin of added) void (isPrivate ? plugin.stop?.() : plugin.start?.())
      addWaiting()
    },
  }
}
