// @vitest-environment happy-dom
import { act, waitFor } from "@testing-library/react"
import { expect, test } from "vitest"
import { IDRIS } from "#local/backend/world.ts"
import { recordConsole } from "#testing/page.ts"
import { renderAppHook } from "#testing/render-app.tsx"
import { reloadCurrentUser } from "#web/account/current-user.ts"
import { teamPersonaCacheAtom, useTeamPersona } from "#web/account/team-persona.ts"
import { useNavPersona } from "./use-nav-persona.ts"

test("an admin's settings stay when reloading the team fails", async () => {
  recordConsole("log")
  // Both hooks are rendered together, so that one assertion can show the old persona beside the
  // failed status.
  const { controls, registry, result } = await renderAppHook(
    () => ({ nav: useNavPersona(), status: useTeamPersona().status }),
    { userId: IDRIS.id },
  )
  // The first answer has to arrive before the fault is added, or there would be no earlier role to
  // keep.
  await waitFor(() => expect(result.current).toEqual({ nav: "team-admin", status: "answered" }))
  // The request itself succeeds with status 200; it is the unknown kind in the body that counts as
  // a failure.
  controls.addFault({ path: /team-context/, times: 9, refuse: { status: 200, body: { kind: "unknown" } } })
  act(() => registry.set(teamPersonaCacheAtom(IDRIS.id), undefined)) // The cache expires after five minutes.
  await act(() => reloadCurrentUser(registry))
  await waitFor(() => expect(result.current).toEqual({ nav: "team-admin", status: "failed" }))
})
