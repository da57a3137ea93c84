// @vitest-environment happy-dom
import { act } from "@testing-library/react"
import { expect, test } from "vitest"
import { MARA, SUNNIVA } from "#local/backend/world.ts"
import { renderAppHook } from "#testing/render-app.tsx"
import { until } from "#testing/time.ts"
import { currentUserAtom } from "./current-user.ts"
import { useOnboardingStatus } from "./use-onboarding-status.ts"

test.each([
  [MARA.name, MARA.id, true],
  [SUNNIVA.name, SUNNIVA.id, false],
])("the onboarding status of %s is kept while the user is read again", async (_name, userId, isComplete) => {
  const { registry, result } = await renderAppHook(useOnboardingStatus, { userId })
  await until(() => !result.current.isLoading)
  expect(result.current.isComplete).toBe(isComplete)
  act(() => registry.refresh(currentUserAtom))
  expect(result.current).toEqual({ isComplete, isLoading: true })
})
