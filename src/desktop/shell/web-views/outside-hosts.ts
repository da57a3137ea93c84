import { desktopConfig } from "../desktop-config.ts"

// The external services that the app's pages may connect to.

/** The support messenger. */
export const INTERCOM = {
  domain: "intercom.io",
  apiHost: "api-iam.intercom.io",
  contentDeliveryDomain: "intercomcdn.com",
  userContentDomain: "intercomusercontent.com",
  realTimeDomain: "intercom-messenger.com",
  sheetsHost: "intercom-sheets.com",
  staticAssetsHost: "static.intercomassets.com",
} as const

/** The messenger rejects pages with our own scheme, so its requests name the web app's origin instead. */
export const INTERCOM_ORIGIN = `https://app.${desktopConfig.productDomain}`

export const IDENTITY_SHARED_DOMAIN = "auth0.com"
export const FEATURE_FLAG_DOMAIN = "harness.io"
export const LIVEKIT_DOMAIN = "livekit.cloud"
export const ICON_DATA_HOSTS = ["api.iconify.design", "api.simplesvg.com", "api.unisvg.com"] as const
export const VIDEO_EMBED_HOSTS = ["www.youtube.com", "player.vimeo.com", "fast.wistia.net"] as const
