/*
 * Tests the skill endpoints through the clients of two users: Idris, who acts as an admin, and
 * Mara, who doesn't. Each test connects anew and picks seeded skills by name. Most expectations
 * compare names, views or the kind of refusal, and a few set up or inspect the world directly.
 */
import { expect, test } from "vitest"
import { OrganizationId } from "#contract/common/identifiers.ts"
import { connectWeb, refusalOf, run } from "../web-client.fixture.ts"
import { IDRIS, MARA } from "../world.ts"
import { skillInvokedBy } from "./invocable-skills.ts"

const connect = async () => {
  const { api, clientOf, world } = await connectWeb()
  // Searches all team skills regardless of who may see them, so a test can also aim at a skill
  // hidden from its client. The id is looked up at the call, and an unknown name throws.
  const skillNamed = (name: string) => ({ params: { id: world.skills.all.find((skill) => skill.name === name)!.id } })
  return { world, mara: api.skills, idris: clientOf(IDRIS.id).skills, skillNamed }
}
type Client = Awaited<ReturnType<typeof connect>>["mara"]

const invocableNames = async (client: Client) =>
  (await run(client.listInvocableSkills())).skills.map(({ name }) => name)

test("a skill is invocable when it is visible, on, on for the caller and ready", async () => {
  const { idris, mara, skillNamed, world } = await connect()
  // Switches the skill off for Mara alone, so Idris still gets it below.
  await run(mara.setMySkillChoice({ ...skillNamed("Discount approval"), payload: { on: false } }))
  // A connection belongs to one member, so this makes skills ready for Idris without changing
  // Mara's list.
  world.connectors.connect(IDRIS, "salesforce", [])

  const common = ["Security review answers", "Discovery call prep"]
  // The order counts too: the team's skills, newest first, then the system's. `Follow-up email` is
  // private to Mara, so Idris doesn't get it.
  expect(await invocableNames(mara)).toEqual(["Follow-up email", ...common, "Prospect research", "Create a skill"])
  expect(await invocableNames(idris)).toEqual([
    ...common,
    "Discount approval",
    "Prospect research",
    "Pipeline review",
    "Create a skill",
  ])
})

test("a message invokes the skill with the longest name that it begins with", async () => {
  const { mara, skillNamed, world } = await connect()
  await run(mara.duplicateSkill(skillNamed("Follow-up email")))
  // The second message begins with both names, so the longer must win. In the third an `s` follows
  // the name instead of a space or the end. The fourth names a skill that is switched off.
  const messages = ["Follow-up email", "Follow-up email (copy) to Ada", "Follow-up emails", "Renewal risk check"]
  expect(messages.map((message) => skillInvokedBy(world, MARA.id, message)?.name)).toEqual([
    "Follow-up email",
    "Follow-up email (copy)",
    undefined,
    undefined,
  ])
})

test("only the author or an admin changes a shared skill, only its owner a private one, nobody a system skill", async () => {
  const { idris, mara, skillNamed } = await connect()
  const ofIdris = skillNamed("Discount approval")
  // System skills aren't in `world.skills.all`, so this one is addressed by its fixed id.
  const system = { params: { id: "create-skill" } }
  // All of these are refused before any write, so they can run together. The empty document is
  // invalid too, but the right to manage is checked first.
  expect(
    await Promise.all([
      refusalOf(mara.deleteManagedSkill(ofIdris)),
      refusalOf(mara.updateManagedSkill({ ...ofIdris, payload: { shared: false } })),
      refusalOf(mara.saveSkillDocument({ ...ofIdris, payload: { text: "" } })),
      refusalOf(idris.getSkillDocument(skillNamed("Follow-up email"))),
      refusalOf(idris.deleteManagedSkill(system)),
      refusalOf(idris.duplicateSkill(system)),
    ]),
  ).toEqual([
    "InsufficientRole",
    "InsufficientRole",
    "InsufficientRole",
    "SkillNotFound",
    "SkillReadOnly",
    "SkillNotDuplicable",
  ])
  // Mara created this shared skill, so Idris can delete it only as an admin.
  await run(idris.deleteManagedSkill(skillNamed("Discovery call prep")))
  expect(await invocableNames(mara)).not.toContain("Discovery call prep")
})

// In the first case the skill passes to Mara, so Idris loses the right to change it back. In the
// second it passes to Idris, who keeps that right.
test.each([
  { hasLeft: false, answer: { scope: "owner", canChangeScope: false, privateOwner: "creator" } },
  { hasLeft: true, answer: { scope: "owner", canChangeScope: true, privateOwner: "caller" } },
])("made private by an admin, a skill goes to its author unless they left ($hasLeft)", async ({ answer, hasLeft }) => {
  const { idris, skillNamed, world } = await connect()
  // Gives the author another `organizationId` than the skill's, which is what `privateOwnerOf`
  // compares.
  if (hasLeft) world.people.moveToOrganization(MARA.id, OrganizationId.make(crypto.randomUUID()))
  const request = { ...skillNamed("Discovery call prep"), payload: { shared: false } }
  expect(await run(idris.updateManagedSkill(request))).toMatchObject(answer)
  // Once private, the skill is listed for Idris only if it went to Idris.
  expect((await invocableNames(idris)).includes("Discovery call prep")).toBe(hasLeft)
})

test("a skill that is off stays off for its owner through sharing, and is on for the team", async () => {
  const { idris, mara, skillNamed } = await connect()
  const setShared = (shared: boolean) =>
    run(mara.updateManagedSkill({ ...skillNamed("Renewal risk check"), payload: { shared } }))
  // Sharing turned the skill's `enabled: false` into Mara's own choice and switched it on for the
  // team.
  expect(await setShared(true)).toMatchObject({ enabled: true, onForMe: false })
  expect(await invocableNames(idris)).toContain("Renewal risk check")
  // Now `enabled` becomes `true && false`, so the skill is off again. `onForMe` is null because
  // personal choices count only while a skill is shared.
  expect(await setShared(false)).toMatchObject({ enabled: false, onForMe: null })
})

test("a document with a free-form name saves, and a second save from the same version conflicts", async () => {
  const { mara } = await connect()
  // The colon and `#` mean something in YAML, so this name survives only if it is quoted when
  // written.
  const { id } = await run(mara.createManagedSkill({ payload: { name: "Recap: #1", body: "Be brief." } }))
  const params = { id }
  const { text, updatedAt } = await run(mara.getSkillDocument({ params }))
  const save = (draft: string) =>
    mara.saveSkillDocument({ params, payload: { text: draft, expectedUpdatedAt: updatedAt } })

  expect(await refusalOf(save(text.replace("---\n", "---\nmodel: large\n")))).toBe("DocumentInvalid")
  expect(await refusalOf(save(text.replace("Recap: #1", "Follow-up email")))).toBe("SkillNameConflict")
  // The two refused saves wrote nothing, so the version read at the start is still current.
  const draft = text.replace("brief", "thorough")
  expect(await run(save(draft))).toMatchObject({ name: "Recap: #1" })
  expect(await refusalOf(save(text))).toBe("SkillChangedElsewhere")
  expect((await run(mara.getSkillDocument({ params }))).text).toBe(draft)
})

test("names are unique in the organisation, and copies get the next free one", async () => {
  const { idris, mara, skillNamed } = await connect()
  const create = (name: string) => refusalOf(idris.createManagedSkill({ payload: { name, body: "x" } }))
  // The padded name conflicts because it is trimmed before the check, and `create-skill` because a
  // system skill's id counts as taken. The lone space is trimmed to an empty name.
  expect(await Promise.all([" Follow-up email ", "create-skill", " "].map(create))).toEqual([
    "SkillNameConflict",
    "SkillNameConflict",
    "InvalidSkillInput",
  ])
  // This private copy takes `Discount approval (copy)`. Mara can't see it, but names are checked
  // across the organisation, so the next copy gets the number 2.
  await run(idris.duplicateSkill(skillNamed("Discount approval")))
  expect(await run(mara.duplicateSkill(skillNamed("Discount approval")))).toMatchObject({
    name: "Discount approval (copy 2)",
    scope: "owner",
    canManage: true,
  })
})

test("an upload stores the transformed skill and answers its report", async () => {
  const { mara } = await connect()
  // An Effect does nothing until it is run, so this one can run twice. The second run finds the
  // name taken by the first.
  const upload = mara.uploadSkill({ payload: { text: "---\nname: brief\ndescription: d\nmodel: x\n---\nWebFetch it" } })
  const { report, skill } = await run(upload)
  expect(report).toMatchObject({ droppedKeys: ["model"], substitutions: [{ from: "WebFetch", count: 1 }] })
  const { text } = await run(mara.getSkillDocument({ params: { id: skill.id } }))
  // The date comes from the world's clock, not the real one, so the test can expect a fixed day.
  expect(text).toContain("web_fetch_url it\n\n## Imported into Orvo\n\nImported from a SKILL.md file on 2026-03-10.")
  expect(await refusalOf(upload)).toBe("SkillNameConflict")
  expect(await refusalOf(mara.uploadSkill({ payload: { text: "No front matter" } }))).toBe("ImportInvalid")
})
