import { readFileSync } from "node:fs"
import { fileURLToPath } from "node:url"
import { expect, test } from "vitest"
import { unusedClassGroups, withoutClassGroups } from "./unused-class-groups.ts"

test("the trimmed `tailwind-merge` resolves conflicts only between classes that the sources use", async () => {
  const code = readFileSync(fileURLToPath(import.meta.resolve("tailwind-merge")), "utf8")
  const trimmed = withoutClassGroups(code, unusedClassGroups(`cn("px-2 hover:p-3", "-mt-1 flex md:hidden")`))
  const { twMerge } = await import(`data:text/javascript;base64,${Buffer.from(trimmed).toString("base64")}`)

  expect(twMerge("px-2 -mt-1 flex", "p-3 -mt-2 hidden")).toBe("p-3 -mt-2 hidden")
  expect(twMerge("blur-sm", "blur-lg")).toBe("blur-sm blur-lg")
})
