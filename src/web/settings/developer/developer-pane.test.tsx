// @vitest-environment happy-dom
import { fireEvent, screen } from "@testing-library/react"
import { expect, test } from "vitest"
import { renderApp } from "#testing/render-app.tsx"
import { DeveloperPane } from "./developer-pane.tsx"

const click = async (name: string) => fireEvent.click(await screen.findByRole("button", { name }))

test("the developer pane is empty while its flag is off", async () => {
  await renderApp(<DeveloperPane />)
  expect(screen.queryByText("Developer Tools")).toBeNull()
})

test("only a confirmed reset is sent, and a refusal shows a toast", async () => {
  // The backend's own flag is off, so it refuses.
  const { controls } = await renderApp(<DeveloperPane />, { flags: { enable_user_state_reset: true } })
  for (const name of ["Reset my state", "Cancel reset", "Reset my state", "Confirm reset"]) await click(name)
  await screen.findByText("Reset failed. Please try again.")
  expect(controls.requestsTo("/api/v1/user/reset-state")).toHaveLength(1)
})
