// @vitest-environment happy-dom
import { fireEvent, screen, waitFor } from "@testing-library/react"
import { expect, test } from "vitest"
import { IDRIS } from "#local/backend/world.ts"
import { renderApp } from "#testing/render-app.tsx"
import { alertText, press } from "../team.fixture.ts"
import { OrganizationNameSection } from "./organization-name-section.tsx"

test("an admin sees why a name wasn't saved, and the trimmed name once it is", async () => {
  const { controls, world } = await renderApp(<OrganizationNameSection />, { userId: IDRIS.id })
  const field = await screen.findByRole<HTMLInputElement>("textbox", { name: "Organization name" })
  const save = (value: string) => {
    fireEvent.change(field, { target: { value } })
    expect(screen.queryByRole("alert")).toBeNull()
    return press("Save")
  }
  await save(" ")
  expect(await alertText()).toBe("Enter a name for your organization.")
  expect(field.getAttribute("aria-invalid")).toBe("true")
  controls.addFault({ method: "PATCH", path: /organization$/, refuse: { status: 503 }, times: 2 })
  await save("Halvorn AS")
  expect(await alertText()).toBe("Couldn't save the name. Try again.")

  await save(" Halvorn AS ")
  await screen.findByText("Name saved.")
  expect([field.value, world.team.names.get(IDRIS.organizationId)]).toEqual(["Halvorn AS", "Halvorn AS"])
})

test("a rename whose answer was lost shows wherever the name is shown", async () => {
  const twice = [1, 2].map((key) => <OrganizationNameSection key={key} />)
  const { controls } = await renderApp(twice, { userId: IDRIS.id })
  const [field, other] = await screen.findAllByRole<HTMLInputElement>("textbox", { name: "Organization name" })
  controls.addFault({ method: "PATCH", path: /organization$/, drop: "answer" })
  fireEvent.change(field!, { target: { value: " Halvorn AS" } })
  fireEvent.submit(field!.form!)
  await waitFor(() => expect(other!.value).toBe("Halvorn AS"))
  await screen.findByText("Name saved.")
})

test("a name that another admin has saved arrives with the focus", async () => {
  const { world } = await renderApp(<OrganizationNameSection />, { userId: IDRIS.id })
  await screen.findByRole("textbox", { name: "Organization name" })
  world.team.names.set(IDRIS.organizationId, "Halvorn Group")
  fireEvent.focus(window)
  expect(await screen.findByDisplayValue("Halvorn Group")).toBeDefined()
})

test("a member only reads the name", async () => {
  await renderApp(<OrganizationNameSection />)
  await screen.findByText("Halvorn")
  expect(screen.queryByRole("textbox")).toBeNull()
})
