import { expect, test } from "vitest"
import { installGlobalErrorReporter } from "./global-error-reporter.ts"

const cycle: Array<unknown> = []
cycle.push(cycle)

test.each([
  ["error", { error: new TypeError("no"), filename: "a.js", lineno: 7 }, "[uncaught]|TypeError: no|a.js:7"],
  ["error", { error: null, message: "Script error.", filename: "" }, "[uncaught]|Script error.|<unknown>"],
  ["error", { error: { code: 1 }, filename: "a.js" }, '[uncaught]|{"code":1}|a.js:0'],
  ["unhandledrejection", { reason: undefined }, "[unhandledrejection]|undefined|<promise>"],
  ["unhandledrejection", { reason: cycle }, "[unhandledrejection]|<undescribable>|<promise>"],
])("%s %#", (type, fields, expected) => {
  const target = new EventTarget()
  const reports: Array<string> = []
  installGlobalErrorReporter({ target: target as Window, report: (...texts) => reports.push(texts.join("|")) })
  target.dispatchEvent(Object.assign(new Event(type), fields))
  expect(reports).toEqual([expected])
})
