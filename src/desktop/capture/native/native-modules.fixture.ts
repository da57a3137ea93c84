import { basename } from "node:path"
import type { NativeModuleLoader } from "../../platform/native-module-loader.ts"

/** A loader of fake modules, keyed by path or by file name. Loading a module that is an error throws it. */
export const loaderOf = (modules: Readonly<Record<string, unknown>>): NativeModuleLoader => ({
  resourcesPath: "/app/resources",
  mainScriptFolder: "/repo/build/main",
  resolve: (path) => [path.replaceAll("\\", "/"), basename(path)].find((name) => name in modules) ?? null,
  load: (path) => {
    if (modules[path] instanceof Error) throw modules[path]
    return modules[path]
  },
})

export const HANGS = new Promise<never>(() => {})

/**
 * A native operation that returns these answers in turn, then repeats the last one. It throws those that are errors.
 */
export const answering = (...answers: ReadonlyArray<unknown>) => {
  const calls: Array<ReadonlyArray<unknown>> = []
  const operation = async (...args: ReadonlyArray<unknown>) => {
    const answer = answers[Math.min(calls.push(args), answers.length) - 1]
    if (answer instanceof Error) throw answer
    return answer
  }
  return Object.assign(operation, { calls })
}
