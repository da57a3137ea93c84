import { spawn } from "node:child_process"
import { delimiter, join } from "node:path"
import { ROOT } from "./builds.ts"

export interface Finished {
  readonly code: number
  readonly output: string
}

/** Runs a tool of the project on the Node that the project brings along. */
export const runTool = (command: string, args: ReadonlyArray<string>, live = false): Promise<Finished> =>
  new Promise((resolve) => {
    const bin = join(ROOT, "node_modules/.bin")
    const child = spawn(join(bin, command), args, {
      cwd: ROOT,
      env: {
        ...process.env,
        PATH: `${bin}${delimiter}${process.env["PATH"]}`,
        NODE_OPTIONS: "--disable-warning=ExperimentalWarning",
      },
      stdio: ["ignore", live ? "inherit" : "pipe", live ? "inherit" : "pipe"],
      shell: process.platform === "win32",
    })
    let output = ""
    child.stdout?.on("data", (text) => (output += text))
    child.stderr?.on("data", (text) => (output += text))
    child.on("exit", (code) => resolve({ code: code ?? 1, output }))
  })
