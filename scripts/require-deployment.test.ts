import { expect, test } from "vitest"
import { requireDeployment } from "./require-deployment.ts"

test("only an installer for the local backend may lack a signature", () => {
  const deployment = new Proxy({}, { get: (_target, name) => `the ${String(name)}` })
  expect([requireDeployment([], deployment), requireDeployment(["--local-backend"], {})]).toEqual([
    { forceCodeSigning: true },
    { forceCodeSigning: false },
  ])
})
