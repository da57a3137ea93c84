import { expect, test } from "vitest"
import { parseFrontMatter } from "./front-matter.ts"

test("front matter fields keep their order, and any name is allowed", () => {
  const parsed = parseFrontMatter('---\r\nname: prep\r\n2: b\r\n__proto__:\r\n  admin: "yes"\r\n---\r\n\r\n\r\nBody')
  expect([...parsed!.fields]).toEqual([
    ["name", "prep"],
    ["2", "b"],
    ["__proto__", new Map([["admin", "yes"]])],
  ])
  expect(parsed!.body).toBe("\nBody")
})

test.for([
  ["---\na: b\n---\nBody\n---\n", "Body\n---\n"],
  ["---\na: b\n---", ""],
])("the first closing line ends the front matter of %j", ([text, body]) => {
  expect(parseFrontMatter(text!)?.body).toBe(body)
})

test.for([
  ["a fence after the first line", "\n---\na: b\n---\n"],
  ["text after the closing fence", "---\na: b\n--- x\n"],
  ["an empty block", "---\n---\na: b\n---\n"],
  ["a number", "---\na: 1\n---\n"],
  ["a number beside a text", "---\na: b\nc: 1\n---\n"],
  ["a list", "---\na: [b]\n---\n"],
  ["deeper nesting", "---\na: {b: {c: d}}\n---\n"],
  ["a repeated name", "---\na: b\na: c\n---\n"],
  ["too many aliases", `---\na: &a b\n${Array.from({ length: 50 }, (_, index) => `k${index}: *a\n`).join("")}---\n`],
])("there is no front matter with %s", ([, text]) => {
  expect(parseFrontMatter(text!)).toBeNull()
})
