import { expect, test } from "vitest"
import { userDisplayName } from "./user-display-name.ts"

test.each([
  [{ name: "Mara Whitlock", email: "mara@halvorn.example" }, "Mara Whitlock"],
  [{ name: " ", email: "mara@halvorn.example" }, "mara"],
  [{ email: "" }, "there"],
  [null, "there"],
])("the display name of %j is %j", (user, name) => {
  expect(userDisplayName(user)).toBe(name)
})
