// @vitest-environment happy-dom
import { act, fireEvent, screen } from "@testing-library/react"
import { useState } from "react"
import { expect, test } from "vitest"
import { CRM_NOTE } from "#local/backend/automations/templates.ts"
import { MARA } from "#local/backend/world.ts"
import { recordAnalytics } from "#testing/analytics.ts"
import { renderApp } from "#testing/render-app.tsx"
import { until } from "#testing/time.ts"
import { SETTINGS_MODAL_CLOSED, settingsModalAtom } from "#web/settings/settings-modal-state.ts"
import { AUTOMATIONS_ON, backendWithAutomation, chooseFromMenu } from "../automations.fixture.ts"
import { AutomationModal } from "./automation-modal.tsx"
import type { AutomationFormMode } from "./form-state.ts"
import { formLeftOpen } from "./kept-form.ts"

type Setting = Awaited<ReturnType<typeof backendWithAutomation>>

/**
 * Owns the open state and stays mounted after the dialog closes, so a test can reopen it with the
 * same mode through the button.
 */
const Host = ({ mode }: { readonly mode: AutomationFormMode }) => {
  const [open, setOpen] = useState(true)
  return (
    <>
      <button onClick={() => setOpen(true)}>Open</button>
      <AutomationModal open={open} onOpenChange={setOpen} mode={mode} />
    </>
  )
}

/**
 * Makes a new object on each call, so a comparison with the mode that was rendered has to be by
 * content.
 */
const fromTemplate = (): AutomationFormMode => ({ kind: "template", template: CRM_NOTE })
/**
 * The shallow copy gives the form an object of its own, so a later top-level change to the
 * fixture's automation doesn't reach the mode.
 */
const editing = ({ automation }: Setting): AutomationFormMode => ({ kind: "edit", automation: { ...automation } })

/**
 * Runs prepare before the render, so a test can still change the automation or the backend there.
 * It then waits until no field shows a loading text, since the connector switches and the event
 * menu don't exist before that.
 */
const openEditor = async (prepare: (setting: Setting) => AutomationFormMode) => {
  const setting = await backendWithAutomation()
  const app = await renderApp(<Host mode={prepare(setting)} />, { backend: setting.backend, flags: AUTOMATIONS_ON })
  await until(() => screen.queryAllByText(/^Loading/).length === 0)
  // Reads the recorded requests anew at each call, so it covers what was sent up to then. Reads of
  // the backend are left out.
  const sent = () =>
    app.controls
      .requestsTo(/automations/)
      .filter(({ method }) => method !== "GET")
      .map(({ body }) => JSON.parse(body) as unknown)
  return { ...app, ...setting, sent }
}

/**
 * Replaces the whole value with a single change event, not key by key.
 */
const type = (label: string, value: string) => fireEvent.change(screen.getByLabelText(label), { target: { value } })
const save = () => fireEvent.click(screen.getByText("Save"))
const escape = () => fireEvent.keyDown(screen.getByRole("dialog"), { key: "Escape" })
/**
 * The content stays mounted while it fades, so the end of closing has to be awaited.
 */
const closed = () => until(() => !screen.queryByText("Save"))

test("a template starts with its connected connectors, and saving it opens the new automation", async () => {
  const events = recordAnalytics()
  const { address, world } = await openEditor(fromTemplate)
  expect(screen.getByLabelText("Required for HubSpot").getAttribute("aria-checked")).toBe("true")
  fireEvent.click(screen.getByLabelText("Slack"))
  // HubSpot starts as required. Switching it off must also take it out of the required connectors,
  // which is why that list is empty below.
  fireEvent.click(screen.getByLabelText("HubSpot"))
  save()
  await closed()

  // The new automation is the last one in the backend's list, after the one from the fixture.
  const created = world.automations.all.at(-1)!
  expect(created).toMatchObject({ name: CRM_NOTE.name, connectors: ["slack"], requiredConnectors: [] })
  await until(() => address() === `/automations/${created.id}`)
  expect(events).toEqual([
    ["automations.ui.created", { templateId: CRM_NOTE.id, triggerKind: "event", connectors: ["slack"] }],
  ])
  // After a successful save the next opening starts from the template again: HubSpot is on, though
  // it was switched off before saving.
  await reopen()
  expect(screen.getByLabelText("HubSpot").getAttribute("aria-checked")).toBe("true")
})

test("another event empties the filter, and the first one brings it back", async () => {
  await openEditor(fromTemplate)
  await chooseFromMenu(/^Event /, "A meeting starts")
  // The second event has the attribute too, but must not inherit the value that the template set
  // for the first.
  await screen.findByRole("button", { name: "Attendees Any" })
  await chooseFromMenu(/^Event /, "A meeting ends")
  expect(await screen.findByRole("button", { name: "Attendees Someone outside my company" })).toBeDefined()
})

test("a taken name and the length of the instructions show while typing", async () => {
  await openEditor(fromTemplate)
  // Outer spaces and letter case must not hide a clash. isNameTaken ignores case but doesn't trim,
  // so the spaces have to be gone before the comparison.
  type("Name", " BRIEF me ")
  expect(screen.getByRole("alert").textContent).toBe("You already have an automation with this name.")
  type("Name", "n".repeat(120))
  // Each length is typed and read in turn: no counter at 3,499, the counter from 3,500, and at
  // 4,001, one past the maximum, the error in its place.
  const notes = [3499, 3500, 4001].map((length) => {
    type("Instructions", "i".repeat(length))
    return screen.queryByText(/4,000/)?.textContent
  })
  expect(notes).toEqual([undefined, "3,500 / 4,000", "Instructions can be at most 4,000 characters."])
  expect(screen.getByText("120 / 120")).toBeDefined()
  // The instructions still have 4,001 characters here, which is enough to block saving.
  expect(screen.getByText<HTMLButtonElement>("Save").disabled).toBe(true)
})

// These reasons are the ones in INLINE_AUTOMATION_REASONS. Other failures are told in a toast.
test.each([
  ["name_taken", "You already have an automation with this name."],
  ["instructions_length", "Instructions can be at most 4,000 characters."],
  ["trigger_bounds", "Up to 7 days before or after the event."],
  ["connector_not_connected", "Not connected"],
])("the refusal %s shows at its field until the next change", async (reason, text) => {
  const { controls } = await openEditor(fromTemplate)
  const refuse = { status: 400, body: { _tag: "InvalidAutomation", reason } }
  controls.addFault({ method: "POST", path: "/api/v1/automations", refuse })
  save()
  expect((await screen.findByRole("alert")).textContent).toBe(text)
  // A refusal that is shown at its field must not be repeated as a toast.
  expect(screen.queryByText("Couldn't save the automation")).toBeNull()
  // Slack has nothing to do with a name, a text length or a timing, so this shows that a change
  // anywhere in the form clears the refusal.
  fireEvent.click(screen.getByLabelText("Slack"))
  expect(screen.queryByText(text)).toBeNull()
})

test("a failed save leaves the dialog open, and is sent once", async () => {
  const { controls, sent } = await openEditor(fromTemplate)
  controls.addFault({ method: "POST", path: "/api/v1/automations", drop: true })
  save()
  // The submit event bubbles from the button to the form, so this second attempt reaches the
  // form's handler without a click. It comes while the first request is still pending and must be
  // ignored.
  fireEvent.submit(screen.getByText("Save"))
  await screen.findByText("Couldn't save the automation")
  // Save has to be usable again, or the user couldn't retry after the failure.
  expect([screen.getByText<HTMLButtonElement>("Save").disabled, sent().length]).toEqual([false, 1])
})

// With 0 the lookup after the lost answer works straight away. With 9 the reads fail as well, so
// the first save ends in an error and the next click has to find the automation.
test.each([
  ["at once", 0],
  ["with the next click", 9],
])("an automation whose answer was lost isn't created twice: it is found %s", async (_, failedReads) => {
  const { address, automation, controls, world } = await openEditor(fromTemplate)
  const path = "/api/v1/automations"
  // The request is held until loseAnswer is called, and then ends without an answer.
  const loseAnswer = controls.hold({ method: "POST", path, drop: true })
  save()
  // The request must be on its way before the automation is added, or the form could meet it
  // before it has sent anything.
  await until(() => controls.requestsTo(path).some(({ method }) => method === "POST"))
  const { connectors, postTarget, trigger } = automation
  const { instructions, name } = CRM_NOTE
  // Plays the part of the backend that stored the automation although its answer got lost. Name
  // and instructions are the template's, the other fields come from the fixture's automation.
  const created = world.automations.add(MARA, { connectors, instructions, name, postTarget, trigger })
  // The fault has to be in place before the answer is lost, because the lookup follows that.
  if (failedReads) controls.addFault({ method: "GET", path, refuse: { status: 503 }, times: failedReads })
  loseAnswer()
  if (failedReads) {
    await screen.findByText("Couldn't save the automation")
    controls.clearFaults()
    save()
  }
  await until(() => address() === `/automations/${created.id}`)
  // Exactly one automation has the template's instructions, so neither the first save nor the
  // second click made another.
  expect(world.automations.all.filter((each) => each.instructions === instructions)).toEqual([created])
})

const nameField = () => screen.getByLabelText<HTMLInputElement>("Name")
/**
 * Waits for the old content to go first. Otherwise the Save that is found at the end could belong
 * to the dialog that is still fading out.
 */
const reopen = async () => {
  await closed()
  fireEvent.click(screen.getByText("Open"))
  await screen.findByText("Save")
}

// The last column is the name after reopening: a failed save keeps what was written, a successful
// one drops it, so the template's name is back.
test.each([
  ["fails", { refuse: { status: 503 } }, "Couldn't save the automation", "Written"],
  ["succeeds", {}, "Saved Written", CRM_NOTE.name],
])("only Escape closes a dialog that saves, and the user is told if that %s", async (_, fault, toast, name) => {
  const { controls } = await openEditor(fromTemplate)
  type("Name", "Written")
  // With an empty fault the held request succeeds once it is let go.
  const answer = controls.hold({ method: "POST", path: "/api/v1/automations", ...fault })
  save()
  // Cancel would discard the text that is being saved, so it is blocked during the request. Escape
  // only hides the dialog and stays possible.
  expect(screen.getByText("Cancel")).toHaveProperty("disabled", true)
  escape()
  await closed()
  answer()
  await screen.findByText(toast)
  await reopen()
  expect(nameField().value).toBe(name)
})

test("what is typed after the dialog was reopened during a save is kept when that succeeds", async () => {
  const { controls } = await openEditor(editing)
  type("Name", "Written")
  const answer = controls.hold({ method: "PATCH", path: /automations/ })
  save()
  escape()
  // The dialog is open again while the first request is still held, so its answer arrives at a
  // form that the user is editing anew.
  await reopen()
  type("Name", "Written since")
  answer()
  await screen.findByText("Saved Written")
  // The success belongs to the earlier text, and must not reset the field to "Written".
  expect(nameField().value).toBe("Written since")
})

test("Escape keeps what was written, and Cancel asks before it discards that", async () => {
  await openEditor(fromTemplate)
  type("Name", "Written")
  escape()
  // The modal remembers its mode only while it is open. The written name is kept separately, as
  // the reopened form shows.
  expect(formLeftOpen()).toBeNull()
  await reopen()
  expect(nameField().value).toBe("Written")
  expect(formLeftOpen()).toEqual(fromTemplate())

  fireEvent.click(screen.getByText("Cancel"))
  fireEvent.click(await screen.findByText("Keep editing"))
  expect(nameField().value).toBe("Written")
  fireEvent.click(screen.getByText("Cancel"))
  fireEvent.click(await screen.findByText("Discard"))
  await reopen()
  expect(nameField().value).toBe(CRM_NOTE.name)
  // Nothing was changed since reopening, so Cancel closes the dialog without asking.
  fireEvent.click(screen.getByText("Cancel"))
  await closed()
})

test("saving without a change closes the dialog and sends nothing", async () => {
  const { sent } = await openEditor(editing)
  save()
  await closed()
  expect(sent()).toEqual([])
})

test("a held connector that is disconnected stays listed, and can be switched off", async () => {
  const { sent } = await openEditor((setting) => {
    // Has to happen before editing copies the automation, or the form would start with the old
    // connectors.
    Object.assign(setting.automation, { connectors: ["linear", "hubspot"], requiredConnectors: ["linear"] })
    return editing(setting)
  })
  fireEvent.click(screen.getByLabelText("Linear"))
  // The Required checkbox is rendered only while the switch is on, so the text of the row is now
  // just the name and the note.
  expect(screen.getByLabelText("Linear").closest("li")?.textContent).toBe("LinearNot connected")
  save()
  await closed()
  // The patch has only what differs. Linear left both lists, so both are sent, and the name and
  // the trigger are not.
  expect(sent()).toEqual([{ connectors: ["hubspot"], requiredConnectors: [] }])
})

test("a connector whose connection ends after it was switched on stays listed, and can be switched off", async () => {
  const { sent, world } = await openEditor(editing)
  fireEvent.click(screen.getByLabelText("HubSpot"))
  world.connectors.disconnect(world.connectors.connectionOf(MARA, "hubspot")!)
  // Focusing the window makes the page read the connections again, which is how it learns of the
  // disconnection.
  fireEvent(window, new Event("focus"))
  await screen.findByText("Not connected")
  fireEvent.click(screen.getByLabelText("HubSpot"))
  save()
  await closed()
  // Switched on and off again, HubSpot leaves the lists as they were stored, so there is no change
  // to send.
  expect(sent()).toEqual([])
})

test("saving an automation that was deleted meanwhile closes the dialog and says so", async () => {
  const { automation, world } = await openEditor(editing)
  // Removed in the backend only. The open form still holds its copy and learns of the deletion
  // from the answer to the save.
  world.automations.remove(automation)
  type("Name", "Too late")
  save()
  await closed()
  expect(await screen.findByText("It was deleted.")).toBeDefined()
})

test("without a calendar the editor leads to the settings, and reads the events again when they close", async () => {
  const { registry, world } = await openEditor(({ backend }) => {
    backend.world.calendar.providers.delete(MARA.id)
    return { kind: "blank" }
  })
  fireEvent.click(screen.getByText("Connect calendar"))
  expect(registry.get(settingsModalAtom)).toMatchObject({ open: true, section: "connectors" })
  // The calendar must be there before the settings close, because closing them is what starts the
  // new read.
  world.calendar.providers.set(MARA.id, "google-calendar")
  // Wrapped in act so that the effect that notices the closing has run before the next line.
  act(() => registry.set(settingsModalAtom, SETTINGS_MODAL_CLOSED))
  expect(await screen.findByText("Choose an event…")).toBeDefined()
})
