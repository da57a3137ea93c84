// @vitest-environment happy-dom
import { expect, onTestFinished, test } from "vitest"
import { ALL_GRANTED_SNAPSHOT } from "#contract/capture/permission-descriptors.ts"
import { SUNNIVA } from "#local/backend/world.ts"
import { installMainProcess } from "#testing/main-process.ts"
import { renderApp } from "#testing/render-app.tsx"
import { until } from "#testing/time.ts"
import { getAnalytics, registerAnalytics } from "#web/base/analytics/analytics.ts"
import { AuthenticatedShell } from "./authenticated-shell.tsx"

test("the user is identified once, before the desktop onboarding reports its events", async () => {
  const reports: Array<string> = []
  const identify = () => void reports.push("identify")
  const trackEvent = (name: string) => void reports.push(name)
  onTestFinished(registerAnalytics({ ...getAnalytics(), identify, trackEvent }))
  installMainProcess({ "permission:get-snapshot": { snapshot: ALL_GRANTED_SNAPSHOT, platform: "darwin" } })
  await renderApp(<AuthenticatedShell />, { userId: SUNNIVA.id })
  await until(() => reports.includes("desktop.onboarding.started"))
  expect(reports.lastIndexOf("identify")).toBe(0)
})
