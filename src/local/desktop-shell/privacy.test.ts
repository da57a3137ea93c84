import { expect, test } from "vitest"
import { makePrivacy, type PrivacyDeps, type PrivacyRecord } from "./privacy.ts"

const USERS = {
  settled: { name: "Mara", email: "mara@halvorn.example", hasGrantedAll: true },
  new: { name: "Sunniva", email: "sunniva@halvorn.example", hasGrantedAll: false },
}

/** A new user's Mac, on which every prompt is answered with this button. */
const setUp = (button: number, changes: Partial<PrivacyDeps> = {}) => {
  const happened: Array<string> = []
  let record: PrivacyRecord = { user: "new", answers: {} }
  const start = () =>
    makePrivacy({
      platform: "darwin",
      appName: "Orvo",
      bundle: null,
      users: USERS,
      record,
      prompt: async ({ buttons }) => {
        happened.push(buttons[button]!)
        return button
      },
      openSettings: (permission) => happened.push(`settings at ${permission}`),
      restartApp: () => happened.push("restart"),
      onChange: (changed) => (record = changed),
      ...changes,
    })
  return { happened, privacy: start(), restart: start }
}

test.each([
  ["macOS asks once for all who wait", 0, {}, true, ["Allow"]],
  ["macOS remembers a refusal", 1, {}, false, ["Don't Allow"]],
  ["macOS refuses an app without the entitlement", 0, { bundle: { entitlements: [], microphoneUsage: "" } }, false, []],
  ["Windows never asks", 0, { platform: "win32" }, false, []],
  ["Linux has no such permission", 0, { platform: "linux" }, true, []],
] as const)("the microphone: %s", async (_name, button, changes, isGranted, prompts) => {
  const { happened, privacy, restart } = setUp(button, changes)
  const answers = await Promise.all([privacy.askForMicrophone(), privacy.askForMicrophone()])
  expect([...answers, await restart().askForMicrophone()]).toEqual([isGranted, isGranted, isGranted])
  expect(happened).toEqual(prompts)
})

test("screen recording is prompted for once, granted only after a restart, and revoked immediately", async () => {
  const { happened, privacy, restart } = setUp(1)
  expect([privacy.askForScreen(), privacy.askForScreen()]).toEqual([false, false])
  privacy.set("screen", "granted")
  await Promise.resolve()
  expect([privacy.statusOf("screen"), happened]).toEqual(["denied", ["Deny", "Later"]])

  const restarted = restart()
  expect(restarted.statusOf("screen")).toBe("granted")
  restarted.set("screen", "denied")
  expect(restarted.statusOf("screen")).toBe("denied")
})

test("accessibility is prompted for until it is switched on in the settings", async () => {
  const { happened, privacy } = setUp(0)
  expect([privacy.askForAccessibility(), privacy.askForAccessibility()]).toEqual([false, false])
  await Promise.resolve()
  privacy.set("accessibility", "granted")
  expect(privacy.askForAccessibility()).toBe(true)
  expect(happened.filter((step) => step === "settings at accessibility")).toHaveLength(2)
})

test("each user has their own permissions, and an unknown user is ignored", () => {
  const { privacy } = setUp(0)
  privacy.set("microphone", "restricted")
  const statusAs = (user: string) => [privacy.switchUser(user), privacy.statusOf("microphone")]
  expect(["settled", "stranger", "new"].map(statusAs)).toEqual([
    [true, "granted"],
    [false, "granted"],
    [true, "restricted"],
  ])
})
