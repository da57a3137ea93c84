// @vitest-environment happy-dom
import { act } from "@testing-library/react"
import { expect, test } from "vitest"
import { renderAppHook } from "#testing/render-app.tsx"
import { until } from "#testing/time.ts"
import { refreshInvocableSkills, useInvocableSkills } from "./skill-queries.ts"

test("no skill can be invoked while the last read of them has failed", async () => {
  const { controls, registry, result } = await renderAppHook(useInvocableSkills)
  await until(() => result.current.skills.length > 0)
  controls.addFault({ path: "/api/v1/skills/invocable", refuse: { status: 503 } })
  const reread = () => act(() => refreshInvocableSkills(registry))
  reread()
  await until(() => result.current.failed)
  expect(result.current.skills).toEqual([])
  reread()
  await until(() => result.current.skills.length > 0)
})
