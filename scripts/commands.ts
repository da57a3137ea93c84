import { spawn } from "node:child_process"
import { readFileSync } from "node:fs"
import { delimiter, dirname, join } from "node:path"
import { ROOT } from "./builds.ts"

export interface Finished {
  readonly code: number
  readonly output: string
}

const PACKAGES = { "effect-tsgo": "@effect/tsgo", oxfmt: "oxfmt", oxlint: "oxlint", vitest: "vitest" }
type Tool = keyof typeof PACKAGES

/** The tool's script. On Windows, the link in `.bin` is a batch file, whose shell splits paths at spaces. */
const scriptOf = (tool: Tool): string => {
  const folder = join(ROOT, "node_modules", PACKAGES[tool])
  const { bin } = JSON.parse(readFileSync(join(folder, "package.json"), "utf8")) as { bin: Record<Tool, string> }
  return join(folder, bin[tool])
}

/** Runs a tool on the project's own version of Node. */
export const runTool = (tool: Tool, args: ReadonlyArray<string>, live = false): Promise<Finished> =>
  new Promise((resolve) => {
    const child = spawn(process.execPath, [scriptOf(tool), ...args], {
      cwd: ROOT,
      env: {
        ...process.env,
        PATH: [dirname(process.execPath), join(ROOT, "node_modules/.bin"), process.env["PATH"]].join(delimiter),
        NODE_OPTIONS: "--disable-warning=ExperimentalWarning",
      },
      stdio: ["ignore", live ? "inherit" : "pipe", live ? "inherit" : "pipe"],
    })
    let output = ""
    child.stdout?.on("data", (text) => (output += text))
    child.stderr?.on("data", (text) => (output += text))
    child.on("close", (code) => resolve({ code: code ?? 1, output }))
  })
