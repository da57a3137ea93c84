/** The web app's name at the local identity service; the desktop app has another. */
export const WEB_CLIENT_ID = "orvo-web-local"

/**
 * The web app's `env-config.js` for the local deployment. Without an origin the backend, the identity service and the
 * flag service are wherever the page itself came from, which only the page knows: a port, a proxy, the app's host name.
 */
export const localConfigurationScript = (backendOrigin?: string): string => `{
  const origin = ${backendOrigin ? JSON.stringify(backendOrigin) : "location.origin"}
  window._appEnv = {
    ENVIRONMENT: "local",
    API_BASE_URL: ${JSON.stringify(backendOrigin ?? "")},
    AUTH0_DOMAIN: origin,
    AUTH0_CLIENT_ID: "${WEB_CLIENT_ID}",
    AUTH0_AUDIENCE: origin + "/api",
    HARNESS_FF_CLIENT_SDK_KEY: "local",
    HARNESS_FF_BASE_URL: origin + "/flags",
  }
}
`
