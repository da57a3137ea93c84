// @vitest-environment happy-dom
import { act, fireEvent, screen, waitFor } from "@testing-library/react"
import { expect, test, vi } from "vitest"
import { toManagedSkill } from "#local/backend/skills/managed-skill.ts"
import { IDRIS, MARA } from "#local/backend/world.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { renderApp } from "#testing/render-app.tsx"
import { toastText } from "#testing/toasts.ts"
import { invalidateKeys } from "#web/api/client/reactivity.ts"
import { SkillPage } from "./skill-page.tsx"

const CHANGED_NOTE = /This skill changed since you opened it/

const renderSkill = async (name: string, userId = MARA.id) => {
  const backend = await connectToLocalBackend({ userId })
  const skill = backend.world.skills.all.find((each) => each.name === name)
  const skillId = skill?.id ?? name
  const onBack = vi.fn<() => void>()
  const page = <SkillPage skillId={skillId} onBack={onBack} onTry={() => {}} onOpenSkill={() => {}} />
  const app = await renderApp(null, {
    backend,
    at: "/skill",
    routes: { "/skill": page, "/home": null, "/login": null },
  })
  return { ...app, onBack, skill: skill!, documentPath: `/api/v1/skills/${skillId}/document` }
}

const click = async (role: string, name: string) => {
  const control = await screen.findByRole(role, { name })
  await waitFor(() => expect(control).toHaveProperty("disabled", false))
  fireEvent.click(control)
}
const editor = () => screen.getByRole<HTMLTextAreaElement>("textbox", { name: "Skill document", hidden: true })
const append = (text: string) => fireEvent.change(editor(), { target: { value: editor().value + text } })
const startDraft = async (text = "Mine") => {
  await click("tab", "Contents")
  await click("button", "Edit")
  append(text)
}
const returnToWindow = () => fireEvent(window, new Event("focus"))

test.each([
  ["a product skill", "prospect-research", ["Try skill with Orvo", "Duplicate"]],
  ["a teammate's skill", "Discount approval", ["Try skill with Orvo", "Duplicate"]],
  ["a product skill without its connector", "pipeline-review", ["Duplicate"]],
])("%s can be read but not changed", async (_case, name, entries) => {
  await renderSkill(name)
  await click("tab", "Contents")
  await screen.findByRole("group", { name: "Frontmatter" })
  expect(screen.queryByRole("button", { name: "Edit" })).toBeNull()
  fireEvent.keyDown(screen.getByRole("button", { name: "Skill options" }), { key: "Enter" })
  await waitFor(() => expect(screen.getAllByRole("menuitem").map(({ textContent }) => textContent)).toEqual(entries))
})

test("somebody else's private skill is not shown", async () => {
  await renderSkill("Follow-up email", IDRIS.id)
  await screen.findByText("You don't have access")
  expect(screen.queryByText("Follow-up email")).toBeNull()
})

test("an admin who makes a member's skill private is told who keeps it, and leaves the page", async () => {
  const { onBack } = await renderSkill("Discovery call prep", IDRIS.id)
  await click("switch", "Shared with the whole team")
  await click("button", "Make private")
  await waitFor(() => expect(toastText()).toContain("It now applies to Mara Whitlock alone."))
  expect(onBack).toHaveBeenCalledOnce()
})

test("somebody who has no team to share with can switch their skill, and stays on its page", async () => {
  const { controls, onBack, skill, world } = await renderSkill("Follow-up email")
  const body = { ...toManagedSkill(world, MARA, skill), enabled: false, canChangeScope: false }
  controls.addFault({ method: "PATCH", path: `/api/v1/skills/${skill.id}`, refuse: { status: 200, body } })
  await click("switch", "On for you")
  await waitFor(() => expect(controls.requestsTo(`/api/v1/skills/${skill.id}`)).toHaveLength(1))
  await waitFor(() => expect(screen.getByRole("switch", { name: "On for you" })).toHaveProperty("disabled", false))
  screen.getByRole("switch", { description: "Off in all your threads" })
  expect(onBack).not.toHaveBeenCalled()
})

test("a teammate's save is noticed on the return to the window, and leaves the draft alone", async () => {
  const { skill, world } = await renderSkill("Discovery call prep")
  await startDraft()
  world.skills.reword(skill, { ...skill, body: "Theirs" })
  returnToWindow()
  await screen.findByText(CHANGED_NOTE)
  expect(editor().value).toMatch(/Mine$/)
})

test("leaving during a save waits for it, and asks about the draft again when it fails", async () => {
  const { address, controls, documentPath, goTo } = await renderSkill("Follow-up email")
  await startDraft()
  const saveAndLeave = async (fault: object) => {
    const answer = controls.hold({ method: "PUT", path: documentPath, ...fault })
    await click("button", "Save")
    await goTo("/home")
    await screen.findByText("Saving your changes…")
    expect(screen.getByRole("button", { name: "Discard" })).toHaveProperty("disabled", true)
    answer()
  }
  await saveAndLeave({ refuse: { status: 503 } })
  await screen.findByText("Your changes haven't been saved and will be lost.")
  await click("button", "Keep editing")
  expect([address(), editor().value]).toEqual(["/skill", expect.stringMatching(/Mine$/)])

  await saveAndLeave({})
  await waitFor(() => expect(address()).toBe("/home"))
})

test("a draft that is discarded to leave the page is gone on the return", async () => {
  const { address, goTo } = await renderSkill("Follow-up email")
  await startDraft()
  await goTo("/home")
  await click("button", "Discard")
  await waitFor(() => expect(address()).toBe("/home"))
  await goTo("/skill")
  await click("tab", "Contents")
  await screen.findByRole("button", { name: "Edit" })
})

test.each(["/login", "/auth/google/callback"])(
  "a draft doesn't hold a navigation to %s, and outlasts it",
  async (path) => {
    const { address, goTo } = await renderSkill("Follow-up email")
    await startDraft()
    await goTo(path)
    await waitFor(() => expect(address()).toBe(path))
    await goTo("/skill")
    await screen.findByRole("textbox")
    expect(editor().value).toMatch(/Mine$/)
  },
)

test("a draft whose save has arrived without an answer goes on from there", async () => {
  const { controls, documentPath, skill, world } = await renderSkill("Follow-up email")
  await startDraft()
  const loseAnswer = controls.hold({ method: "PUT", path: documentPath, drop: true })
  await click("button", "Save")
  await waitFor(() => expect(controls.requestsTo(documentPath).some(({ method }) => method === "PUT")).toBe(true))
  world.skills.reword(skill, { ...skill, body: `${skill.body}\nMine` })
  loseAnswer()
  await screen.findByText(/Couldn't reach/)
  append(" and more")
  await waitFor(() => {
    for (const save of screen.queryAllByRole("button", { name: "Save" })) fireEvent.click(save)
    expect(skill.body).toMatch(/Mine and more$/)
  })
})

test("Cancel asks before it discards a draft, and leaves the keyboard on Edit", async () => {
  await renderSkill("Follow-up email")
  await startDraft()
  await click("button", "Cancel")
  await click("button", "Keep editing")
  await waitFor(() => expect(screen.queryByRole("dialog")).toBeNull())
  expect(editor().value).toMatch(/Mine$/)

  await click("button", "Cancel")
  await click("button", "Discard")
  await waitFor(() => expect(document.activeElement?.textContent).toBe("Edit"))
  expect(screen.queryByText(/Mine$/)).toBeNull()
})

test("the saved text stays when its refresh fails, and the next edit continues from it without a conflict", async () => {
  const { controls, documentPath, skill } = await renderSkill("Follow-up email")
  await startDraft("\n![pixel](https://tracker.example/p.png)\n\nFirst")
  controls.addFault({ method: "GET", path: documentPath, refuse: { status: 503 } })
  await click("button", "Save")
  await screen.findByText("First")
  expect(document.querySelector("[data-slot=markdown] :is(img, a)")).toBeNull()

  await click("button", "Edit")
  append(" and second")
  // The backend's copy arrives, with a final line break that the saved text didn't have.
  const reads = controls.requestsTo(documentPath).length
  await act(async () => invalidateKeys(["skills"]))
  await waitFor(() => expect(controls.requestsTo(documentPath).length).toBeGreaterThan(reads))
  await expect(screen.findByText(CHANGED_NOTE, {}, { timeout: 200 })).rejects.toThrow("Unable to find")
  await click("button", "Save")
  await waitFor(() => expect(skill.body).toMatch(/First and second$/))
})

test("a save to a skill that was deleted leaves the page once", async () => {
  const { onBack, skill, world } = await renderSkill("Discovery call prep")
  await startDraft()
  world.skills.remove(skill)
  await click("button", "Save")
  await screen.findByText("You don't have access")
  expect(onBack).toHaveBeenCalledOnce()
})
