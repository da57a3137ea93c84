import { existsSync, globSync, readFileSync, rmSync, statSync } from "node:fs"
import { join } from "node:path"
import { buildAll } from "./build.ts"
import { ROOT } from "./builds.ts"
import { type Finished, runTool } from "./commands.ts"
import { requireChromium } from "./machine.mjs"
import { hasMissedBudget } from "./size-budget.ts"

/** `npm test` runs every check that a change must pass. Arguments choose the tests: `npm test -- e2e/start.test.ts`. */
const filters = process.argv.slice(2)

interface Checked {
  readonly isGreen: boolean
  readonly text: string
}

const check = async (name: string, task: Promise<Finished>): Promise<Checked> => {
  const start = performance.now()
  const { code, output } = await task
  const seconds = ((performance.now() - start) / 1000).toFixed(1)
  const isGreen = code === 0
  return { isGreen, text: isGreen ? `✓ ${name} (${seconds} s)` : `✗ ${name} (${seconds} s)\n${output}` }
}

const tell = ({ isGreen, text }: Checked): boolean => {
  console.log(text)
  return isGreen
}

const build = (): Promise<Finished> =>
  buildAll().then(
    () => ({ code: 0, output: "" }),
    (error: unknown) => ({ code: 1, output: String(error) }),
  )

/** The files that the browser tests run, with the time of their last change. */
const describeBuild = (): string =>
  globSync("build/{dist,main,overlay}/**", { cwd: ROOT })
    .map((path) => `${path} ${statSync(join(ROOT, path), { throwIfNoEntry: false })?.mtimeMs}`)
    .join()

requireChromium()
// It takes longest, and goes on beside the tests. More than one checker would use more processor time in all.
const typesChecked = check("types", runTool("effect-tsgo", ["tsc", "-b", "--checkers", "1"]))
const [isBuilt, ...others] = (
  await Promise.all([
    check("builds", build()),
    check("lint", runTool("oxlint", [])),
    check("format", runTool("oxfmt", ["--check"])),
  ])
).map(tell)
if (hasMissedBudget()) others.push(tell({ isGreen: false, text: "✗ size budgets; see above" }))

interface Report {
  readonly numPassedTests: number
  readonly numFailedTests: number
  readonly numPendingTests: number
}

const reportFile = join(ROOT, "node_modules/.cache/test-report.json")
rmSync(reportFile, { force: true })
const projects = isBuilt ? [] : ["--project=unit"]
if (!isBuilt) console.log("The build failed, so the browser tests are skipped.")
// The build has set this to "production", in which React doesn't export its test helpers.
process.env["NODE_ENV"] = "test"
// The test runner's workers and each start of the desktop app load the same modules.
process.env["NODE_COMPILE_CACHE"] ??= join(ROOT, "node_modules/.cache/compiled")
const tested = describeBuild()
const reporters = ["default", "json", "./scripts/time-limit-reporter.ts"].map((name) => `--reporter=${name}`)
const { code } = await runTool(
  "vitest",
  ["run", ...projects, ...reporters, `--outputFile=${reportFile}`, ...filters],
  true,
)
if (code !== 0 && describeBuild() !== tested) {
  console.log("\nbuild/ was replaced during the tests, as by `npm start`. That alone can make browser tests fail.")
}
others.push(tell(await typesChecked))
if (!existsSync(reportFile)) {
  console.log("\nThe test run was aborted; see above.")
  process.exit(1)
}
const report = JSON.parse(readFileSync(reportFile, "utf8")) as Report

const isGreen = code === 0 && isBuilt && others.every(Boolean)
if (!isGreen) console.log("\nSome checks failed; see above.")
console.log(`\n${report.numPassedTests} passed, ${report.numFailedTests} failed, ${report.numPendingTests} skipped`)
process.exit(isGreen ? 0 : 1)
