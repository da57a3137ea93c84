import { Effect, Predicate, Schema } from "effect"
import { join } from "node:path"
import { errorText } from "../../common/log-lines.ts"
import type { NativeModuleLoader } from "../../platform/native-module-loader.ts"

/** One call of a native module threw, rejected or answered nonsense. The next call is tried all the same. */
export class NativeCallError extends Schema.TaggedError<NativeCallError>()("NativeCallError", {
  message: Schema.String,
}) {}

export type NativeOperation = (...args: ReadonlyArray<unknown>) => unknown

export interface NativeModule {
  /** Undefined for an operation that the module lacks, and for all of them when it didn't load. */
  readonly operation: (name: string) => NativeOperation | undefined
  readonly isLoaded: boolean
  /** Absent also when there is no such file. */
  readonly loadError?: string
}

/** From the built main script, in `build/main`, to where each module's own build leaves its file. */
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

/** An operation whose every answer is decoded before anyone uses it. */
export const decodedOperation =
  <A>(operation: NativeOperation, answer: Schema.Codec<A, unknown>) =>
  (...args: ReadonlyArray<unknown>): Effect.Effect<A, NativeCallError> =>
    Effect.flatMap(callNative(operation, ...args), (value) =>
      Effect.mapError(Schema.decodeUnknownEffect(answer)(value), ({ message }) => new NativeCallError({ message })),
    )
