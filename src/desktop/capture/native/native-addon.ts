import { type Duration, Effect, Predicate, Schema } from "effect"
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

export const NATIVE_QUERY_LIMIT = "5 seconds"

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

/** Fails if the operation takes longer than `limit`, because recordings wait for some of these results. */
export const callNative = (
  operation: NativeOperation,
  limit: Duration.Input,
  ...args: ReadonlyArray<unknown>
): Effect.Effect<unknown, NativeCallError> =>
  Effect.tryPromise({
    try: async () => operation(...args),
    catch: (error) => new NativeCallError({ message: errorText(error) }),
  }).pipe(
    Effect.timeoutOrElse({
      duration: limit,
      orElse: () => Effect.fail(new NativeCallError({ message: "the native module did not answer in time" })),
    }),
  )

/** Wraps a native operation so that its result is decoded by the schema. */
export const decodedOperation =
  <A>(operation: NativeOperation, answer: Schema.Codec<A, unknown>, limit: Duration.Input = NATIVE_QUERY_LIMIT) =>
  (...args: ReadonlyArray<unknown>): Effect.Effect<A, NativeCallError> =>
    Effect.flatMap(callNative(operation, limit, ...args), (value) =>
      Effect.mapError(Schema.decodeUnknownEffect(answer)(value), ({ message }) => new NativeCallError({ message })),
    )
