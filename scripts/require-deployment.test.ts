import { expect, test } from "vitest"
import { requireDeployment } from "./require-deployment.ts"

test("only an installer for the local backend may lack a signature", () => {
  const deployment = new Proxy({}, { get: (_target, name) => `the ${String(name)}` })
  expect([requireDeployment([], deployment), requireDeployment(["--local-backend"], {})]).toEqual([
    { forceCodeSigning: true },
    { forceCodeSigning: false },
  ])
})

test("an installer for macOS isn't made without Apple's notary", () => {
  const deployment = new Proxy({}, { get: (_target, name) => (String(name).startsWith("APPLE") ? "" : "set") })
  expect(() => requireDeployment([], deployment, "darwin")).toThrow(
    "needs these settings in the environment: APPLE_API_KEY, APPLE_API_KEY_ID, APPLE_API_ISSUER.",
  )
  expect(requireDeployment([], deployment, "win32")).toEqual({ forceCodeSigning: true })
})
