import { APP_ORIGIN, IDENTITY_ORIGIN, LOCAL_HOST_SUFFIX } from "../src/local/backend/hosts.ts"
import { packaging } from "./packaging.ts"

type Environment = Readonly<Record<string, string | undefined>>

const LOCAL_DEPLOYMENT: Environment = {
  ORVO_API_BASE_URL: APP_ORIGIN,
  ORVO_PRODUCT_DOMAIN: LOCAL_HOST_SUFFIX.slice(1),
  ORVO_AUTH0_DOMAIN: new URL(IDENTITY_ORIGIN).host,
  ORVO_AUTH0_CLIENT_ID: "orvo-desktop-local",
  ORVO_AUTH0_AUDIENCE: `${APP_ORIGIN}/api`,
}

/**
 * The settings that are compiled into the main process. A build without a backend URL uses the local deployment. If a
 * backend URL is set, nothing defaults to the local deployment, so that a forgotten setting is noticed.
 */
export const desktopBuildSettings = (environment: Environment) => {
  const defaults = environment["ORVO_API_BASE_URL"] ? {} : LOCAL_DEPLOYMENT
  const setting = (name: string): string => environment[name] || defaults[name] || ""
  return {
    apiBaseUrl: setting("ORVO_API_BASE_URL"),
    productDomain: setting("ORVO_PRODUCT_DOMAIN"),
    makerDomain: setting("ORVO_MAKER_DOMAIN"),
    supportEmail: setting("ORVO_SUPPORT_EMAIL"),
    recallApiUrl: setting("ORVO_RECALL_API_URL"),
    updateUrl: setting("ORVO_UPDATE_URL"),
    minimumUpdateVersion: setting("ORVO_MINIMUM_UPDATE_VERSION"),
    auth0Domain: setting("ORVO_AUTH0_DOMAIN"),
    auth0ClientId: setting("ORVO_AUTH0_CLIENT_ID"),
    auth0Audience: setting("ORVO_AUTH0_AUDIENCE"),
    bundleId: packaging.appId,
    recordingSdkVersion: setting("ORVO_RECORDING_SDK_VERSION") || "2.0.45",
  }
}
