import { readFileSync } from "node:fs"
import { expect, test } from "vitest"
import { cn } from "./cn.ts"

const styles = ["tokens.css", "type-styles.css", "motion.css"]
  .map((file) => readFileSync(new URL(file, import.meta.url), "utf8"))
  .join("\n")

test("drops what is empty, and keeps what doesn't conflict", () => {
  expect(cn("px-3", false, null, ["px-4", { hidden: false, "type-helper": true }])).toBe("px-4 type-helper")
  expect(cn("shadow-dock shadow-primary text-link type-micro")).toBe("shadow-dock shadow-primary text-link type-micro")
})

test.each([
  ["--z-index-", "z-", "z-10"],
  ["@utility type-", "type-", "type-body"],
  ["--radius-", "rounded-", "rounded-full"],
  ["--shadow-", "shadow-", "shadow-none"],
  ["--ease-", "ease-", "ease-linear"],
  ["--transition-duration-", "duration-", "duration-100"],
  ["--container-", "max-w-", "max-w-none"],
  ["--spacing-", "w-", "w-full"],
  ["--animate-", "animate-", "animate-none"],
])("every %s token of the style sheets overrides its kind and can be overridden", (declaration, prefix, other) => {
  const tokens = Array.from(
    styles.matchAll(new RegExp(`^\\s*${declaration}([\\w-]+)`, "gm")),
    ([, name]) => prefix + name,
  )
  expect(tokens.length).toBeGreaterThan(1)
  expect(tokens.map((token) => [cn(other, token), cn(token, other)])).toEqual(tokens.map((token) => [token, other]))
})

test("every colour has a light and a dark value", () => {
  const colours = Array.from(styles.matchAll(/^\s*--color-([\w-]+): #/gm), ([, name]) => name)
  const half = colours.length / 2
  expect(colours.slice(half)).toEqual(colours.slice(0, half))
})
