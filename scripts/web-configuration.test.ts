import { expect, test } from "vitest"
import { APP_ORIGIN } from "#local/backend/hosts.ts"
import { webConfigurationScript } from "./web-configuration.ts"

const settingsFor = (environment: Record<string, string>): unknown => {
  const page: { _appEnv?: unknown } = {}
  new Function("window", webConfigurationScript(environment))(page)
  return page._appEnv
}

test("the installed web app gets its settings from the build's environment, but none for signing in", () => {
  const flags = { ORVO_HARNESS_FF_CLIENT_SDK_KEY: "flags", ORVO_INTERCOM_SCRIPT_ORIGIN: "" }
  const signIn = { ORVO_AUTH0_CLIENT_ID: "desktop", ORVO_AUTH_FAKE_SECRET: "secret" }
  expect(settingsFor({ ORVO_API_BASE_URL: "https://app.example", ...flags, ...signIn })).toEqual({
    API_BASE_URL: "https://app.example",
    HARNESS_FF_CLIENT_SDK_KEY: "flags",
  })
  // The main process names the same address.
  expect(settingsFor({ ORVO_API_BASE_URL: "https://app.example", ORVO_PRODUCT_DOMAIN: "orvo.example" })).toEqual({
    API_BASE_URL: "https://app.example",
    SUPPORT_EMAIL: "support@orvo.example",
  })
  expect(settingsFor(flags)).toMatchObject({ API_BASE_URL: APP_ORIGIN, HARNESS_FF_CLIENT_SDK_KEY: "flags" })
})
