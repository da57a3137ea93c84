import { Effect, Predicate, Schema } from "effect"
import { join } from "node:path"
import { errorText } from "../../common/log-lines.ts"
import type { NativeModuleLoader } from "../../platform/native-module-loader.ts"

/** A call to a native module threw, rejected or returned a malformed result. Later calls aren't affected. */
export class NativeCallError extends Schema.TaggedError<NativeCallError>()("NativeCallError", {
  message: Schema.String,
}) {}

export type NativeOperation = (...args: ReadonlyArray<unknown>) => unknown

export interface NativeModule {
  /** Undefined for an operation that the module lacks, and for every operation if the module didn't load. */
  readonly operation: (name: string) => NativeOperation | undefined
  readonly isLoaded: boolean
  /** Why an existing file couldn't be loaded. Absent if there is no file. */
  readonly loadError?: string
}

/** The path from the built main script, in `build/main`, to the folder in which the native modules are built. */
const DEVELOPMENT_ROOT = ["..", "..", "src", "desktop", "capture", "native"]

export const NO_MODULE: NativeModule = { operation: () => undefined, isLoaded: false }

export const resolveAddonPath = (loader: NativeModuleLoader, folder: string, fileName: string): string | null => {
  const shipped = loader.resourcesPath === null ? null : loader.resolve(join(loader.resourcesPath, "native", fileName))
  return (
    shipped ?? loader.resolve(join(loader.mainScriptFolder, ...DEVELOPMENT_ROOT, folder, "build", "Release", fileName))
  )
}

export const loadNativeModule = (loader: NativeModuleLoader, folder: string, fileName: string): NativeModule => {
  try {
    const path = resolveAddonPath(loader, folder, fileName)
    if (path === null) return NO_MODULE
    const module = loader.load(path)
    if (!Predicate.isObject(module)) return { ...NO_MODULE, loadError: "native addon module is not an object" }
    return {
      isLoaded: true,
      operation: (name) => {
        const member = module[name]
        return typeof member === "function" ? (...args) => member.apply(module, args) : undefined
      },
    }
  } catch (error) {
    return { ...NO_MODULE, loadError: errorText(error) }
  }
}

export const callNative = (
  operation: NativeOperation,
  ...args: ReadonlyArray<unknown>
): Effect.Effect<unknown, NativeCallError> =>
  Effect.tryPromise({
    try: async () => operation(...args),
    catch: (error) => new NativeCallError({ message: errorText(error) }),
  })

/** Wraps a native operation so that its result is decoded by the schema. */
export const decodedOperation =
  <A>(operation: NativeOperation, answer: Schema.Codec<A, unknown>) =>
  (...args: ReadonlyArray<unknown>): Effect.Effect<A, NativeCallError> =>
    Effect.flatMap(callNative(operation, ...args), (value) =>
      Effect.mapError(Schema.decodeUnknownEffect(answer)(value), ({ message }) => new NativeCallError({ message })),
    )
