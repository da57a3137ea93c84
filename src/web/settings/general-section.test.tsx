// @vitest-environment happy-dom
import { fireEvent, screen } from "@testing-library/react"
import { expect, test } from "vitest"
import { renderApp } from "#testing/render-app.tsx"
import { GeneralSection } from "./general-section.tsx"

test("what is typed while the name is being saved stays", async () => {
  const { controls } = await renderApp(<GeneralSection />)
  const field = await screen.findByRole<HTMLInputElement>("textbox", { name: "Name" })
  const type = (value: string) => fireEvent.change(field, { target: { value } })
  const answer = controls.hold({ method: "PUT", path: /profile$/ })
  type("Mara L")
  fireEvent.click(screen.getByRole("button", { name: "Save changes" }))
  await screen.findByRole("button", { name: "Saving..." })
  type("Mara Lind")
  answer()
  await screen.findByText("Settings saved")
  await screen.findByRole("button", { name: "Save changes" })
  expect(field.value).toBe("Mara Lind")
})
