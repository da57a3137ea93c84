// @vitest-environment happy-dom
import { act, waitFor } from "@testing-library/react"
import { expect, test, vi } from "vitest"
import { IDRIS } from "#local/backend/world.ts"
import { renderAppHook } from "#testing/render-app.tsx"
import { stopClock, until } from "#testing/time.ts"
import { toastText } from "#testing/toasts.ts"
import { useManagedSkills } from "./skill-queries.ts"
import { useSkillAdding } from "./use-skill-adding.ts"
import { useSkillWrites } from "./use-skill-writes.ts"

const SKILLS = "/api/v1/skills"

/**
 * Waits for the list to be ready, then hands out `list`, `writes` and `adding` as they stood in
 * that render. A test that needs later state has to read `result.current` instead. `skill` is the
 * world's own object, so the tests can look for it there by identity.
 */
const renderWrites = async () => {
  const openSkill = vi.fn<(id: string) => void>()
  const app = await renderAppHook(() => ({
    list: useManagedSkills(),
    writes: useSkillWrites(),
    adding: useSkillAdding(openSkill),
  }))
  await until(() => app.result.current.list.status === "ready")
  const skill = app.world.skills.all.find(({ name }) => name === "Follow-up email")!
  return { ...app, ...app.result.current, openSkill, skill, path: `${SKILLS}/${skill.id}` }
}

// The empty message and the tag that isn't on the refusal list both end in the rename's fallback
// text, which keeps "SQL error" from the user. The drop is set for two requests; the next test
// shows that a write can still end as done after one lost answer.
test.each([
  [{ refuse: { status: 409, body: { _tag: "SkillNameConflict", message: "Taken." } } }, "Taken."],
  [{ refuse: { status: 409, body: { _tag: "SkillNameConflict", message: "" } } }, "Couldn't rename the skill."],
  [{ refuse: { status: 500, body: { _tag: "RoleCheckFailed", message: "SQL error" } } }, "Couldn't rename the skill."],
  [{ drop: true, times: 2 }, "Couldn't reach Orvo. Check your connection and try again."],
] as const)("the failure %j is shown as %j", async (fault, message) => {
  const { controls, path, skill, writes } = await renderWrites()
  controls.addFault({ path, ...fault })
  expect(await act(() => writes.rename(skill.id, "Other"))).toEqual({ kind: "refused", message })
})

test("a skill's change counts as made when only its answer was lost", async () => {
  const { controls, path, skill, world, writes } = await renderWrites()
  // `remove` has to come last, since the other changes need the skill to exist.
  const changes = [
    () => writes.rename(skill.id, "Other"),
    () => writes.setShared(skill.id, true),
    () => writes.setMyChoice(skill.id, false),
    () => writes.setShared(skill.id, false),
    () => writes.setEnabled(skill.id, false),
    () => writes.remove(skill.id),
  ]
  for (const change of changes) {
    // A prefix pattern, so that the fault also meets requests to paths below the skill's own.
    controls.addFault({ path: new RegExp(`^${path}`), drop: "answer" })
    expect(await act<unknown>(change)).toMatchObject({ kind: "done" })
  }
  // Shows that the delete took effect in the backend, and was not merely reported as done.
  expect(world.skills.all).not.toContain(skill)
})

test("a skill that was added without an answer counts as added, and a second try adds no other", async () => {
  const { controls, skill, world, writes } = await renderWrites()
  // The name given to `create` ends in a space, and the write must still be recognised as done.
  const ways = [
    () => writes.create({ name: "Recap ", description: "", body: "x" }),
    () => writes.duplicate(skill.id),
    () => writes.upload("---\nname: brief\ndescription: Briefs me\n---\nDo it."),
  ]
  const before = world.skills.all.length
  for (const add of ways) {
    controls.addFault({ method: "POST", path: /skills/, drop: "answer" })
    expect(await act<unknown>(add)).toMatchObject({ kind: "done" })
  }
  // Three lost answers may add exactly three skills; a request that was blindly sent again would
  // make the count higher.
  expect(world.skills.all).toHaveLength(before + ways.length)

  controls.addFault({ method: "POST", path: /skills/, drop: "answer" })
  // With the list failing too, nothing can confirm that the lost duplicate arrived, so the write
  // is refused although the copy exists.
  controls.addFault({ method: "GET", path: SKILLS, refuse: { status: 503 }, times: Infinity })
  expect(await act(() => writes.duplicate(skill.id))).toMatchObject({ kind: "refused" })
  controls.clearFaults()
  expect(await act(() => writes.duplicate(skill.id))).toMatchObject({ kind: "done" })
  // One more than before, not two: the second try takes up the copy that the refused try had made.
  expect(world.skills.all).toHaveLength(before + ways.length + 1)
})

test("an upload that never arrived isn't taken for a teammate's skill of the same name", async () => {
  const { controls, world, writes } = await renderWrites()
  const fields = { name: "brief", description: "", body: "x" }
  // Puts a shared skill called "brief" in place first, so a check by name alone would wrongly
  // report the failed upload as done.
  world.skills.share(world.skills.add(world.people.byId.get(IDRIS.id)!, fields))
  controls.addFault({ method: "POST", path: /upload/, refuse: { status: 503 } })
  const text = "---\nname: brief\ndescription: Briefs me\n---\nDo it."
  expect(await act(() => writes.upload(text))).toMatchObject({ kind: "refused" })
})

test("a skill deleted elsewhere is gone, and leaves the list", async () => {
  const { result, skill, world, writes } = await renderWrites()
  // Removes the skill behind the client's back: the list still holds it until the write is
  // answered with "gone" and refreshes the list.
  world.skills.remove(skill)
  expect(await act(() => writes.setEnabled(skill.id, false))).toEqual({ kind: "gone" })
  await waitFor(() => expect(result.current.list.skills.map(({ id }) => id)).not.toContain(skill.id))
})

test("the list shows what a write answered, also when the refresh after it fails", async () => {
  const { controls, result, skill, writes } = await renderWrites()
  // From here on each read of the list fails, so whatever it shows below can come only from the
  // answers to the writes.
  controls.addFault({ method: "GET", path: SKILLS, refuse: { status: 503 }, times: Infinity })
  await act(() => writes.setEnabled(skill.id, false))
  await act(() => writes.create({ name: "Recap", description: "", body: "x" }))
  await act(() => writes.upload("---\nname: brief\ndescription: Briefs me\n---\nDo it."))
  await until(() => !result.current.list.refreshing)
  const { skills } = result.current.list
  // Exactly one entry may match: the answer replaces the skill in its place and adds no second
  // one.
  expect(skills.filter(({ id }) => id === skill.id)).toMatchObject([{ enabled: false }])
  // New skills go to the front, so the upload, made last, stands before "Recap".
  expect(skills.slice(0, 2)).toMatchObject([{ name: "brief" }, { name: "Recap" }])
})

test("an unanswered write blocks only writes of its own kind, and for 30 seconds at most", async () => {
  const { controls, path, skill, writes } = await renderWrites()
  const advance = stopClock()
  controls.addFault({ path, delayMs: 60_000 })
  const first = writes.rename(skill.id, "First")
  const second = writes.rename(skill.id, "Second")
  // Two renames were asked for, but the second waits for the first and has sent nothing yet.
  await until(() => controls.requestsTo(path).length === 1)
  expect(await act(() => writes.duplicate(skill.id))).toMatchObject({ kind: "done" })
  expect(controls.requestsTo(path)).toHaveLength(1)

  // The first rename times out here, which lets the second go out. It gets its answer, as the
  // delay was spent on the first.
  await advance(30_000)
  expect(await first).toMatchObject({ message: expect.stringContaining("may still have gone through") })
  expect(await act(() => second)).toMatchObject({ kind: "done", value: { name: "Second" } })
  // Runs the clock to 60 seconds in total, so that the delayed first request ends within this
  // test.
  await advance(30_000)
})

test("a skill is duplicated once while its duplicate is in flight", async () => {
  const { adding, result, skill, world, writes } = await renderWrites()
  act(() => adding.duplicate(skill.id))
  // Uses the same `adding` as the call above, from a render that knows of no running duplicate.
  // The guard must therefore read the current state and not the rendered one.
  act(() => adding.duplicate(skill.id))
  expect(result.current.adding.duplicating(skill.id)).toBe(true)
  await act(() => writes.duplicate("prospect-research")) // Queued behind whatever was sent.
  await waitFor(() => expect(toastText()).toContain("Skill duplicated"))
  // Had the second call been sent, it would have finished before the queued duplicate above, and
  // two copies would be counted.
  expect(world.skills.all.filter(({ name }) => name.startsWith("Follow-up email (copy"))).toHaveLength(1)
  expect(result.current.adding.duplicating(skill.id)).toBe(false)
})

test("a create that succeeds after its screen closed completes, but opens nothing", async () => {
  const { adding, controls, openSkill, unmount } = await renderWrites()
  // `resolve` serves as the completion, so the promise yields null on success or the refusal's
  // text.
  const completed = new Promise((resolve) => adding.create({ name: "Recap", description: "", body: "x" }, resolve))
  unmount()
  expect(await completed).toBeNull()
  expect(openSkill).not.toHaveBeenCalled()
  const sent = controls.requestsTo(SKILLS).find(({ method }) => method === "POST")!
  // The empty description is left out of the request.
  expect(JSON.parse(sent.body)).toEqual({ name: "Recap", body: "x" })
})
