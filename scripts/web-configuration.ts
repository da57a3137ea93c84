import { APP_ORIGIN } from "../src/local/backend/hosts.ts"
import { localConfigurationScript } from "../src/local/backend/web-settings.ts"
import { RUNTIME_SETTINGS } from "../src/web/base/runtime-configuration.ts"

/** In the installed app the main process signs the user in, with settings of its own. */
const KEYS = RUNTIME_SETTINGS.filter((key) => !key.startsWith("AUTH"))

/**
 * The `env-config.js` of the installed app. Each setting of the web app comes from the build's environment, where its
 * name begins with `ORVO_`. A build for the local backend starts from the local deployment's settings.
 */
export const webConfigurationScript = (environment: Readonly<Record<string, string | undefined>>): string => {
  const settings = Object.fromEntries(KEYS.map((key) => [key, environment[`ORVO_${key}`] || undefined]))
  // The main process names the same address for logs.
  const domain = environment["ORVO_PRODUCT_DOMAIN"]
  if (domain) settings["SUPPORT_EMAIL"] ??= `support@${domain}`
  const local = environment["ORVO_API_BASE_URL"] ? "" : localConfigurationScript(APP_ORIGIN, APP_ORIGIN)
  return `${local}window._appEnv = { ...window._appEnv, ...${JSON.stringify(settings)} }\n`
}
