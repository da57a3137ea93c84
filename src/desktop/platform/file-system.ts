import * as nodeFs from "node:fs"
import { Effect, Option, Predicate, Schema } from "effect"

export class FileSystemError extends Schema.TaggedError<FileSystemError>()("FileSystemError", {
  message: Schema.String,
}) {}

/** Only the signed-in OS user may read or write the file. */
export const PRIVATE_FILE_MODE = 0o600

export interface WriteOptions {
  readonly mode?: number
}

/**
 * Reads and writes whole text files. Both operations are synchronous, so a caller can rely on the file after a write.
 */
export interface FileSystem {
  readonly readFile: (path: string) => Effect.Effect<Option.Option<string>, FileSystemError>
  readonly writeFile: (path: string, contents: string, options?: WriteOptions) => Effect.Effect<void, FileSystemError>
}

type FileFunctions = Pick<typeof nodeFs, "readFileSync" | "renameSync" | "writeFileSync">

const readIfPresent = (fs: FileFunctions, path: string): Buffer | undefined => {
  try {
    return fs.readFileSync(path)
  } catch (error) {
    if (Predicate.hasProperty(error, "code") && error.code === "ENOENT") return undefined
    throw error
  }
}

/** The rename is atomic: if the process ends at any moment, the file holds either the old or the new contents. */
const replace = (fs: FileFunctions, path: string, contents: string | Uint8Array, options: WriteOptions = {}): void => {
  const temporary = `${path}.tmp`
  fs.writeFileSync(temporary, contents, options)
  fs.renameSync(temporary, path)
}

export const makeRealFileSystem = (fs: FileFunctions = nodeFs): FileSystem => ({
  readFile: (path) =>
    Effect.try({
      try: () => Option.fromUndefinedOr(readIfPresent(fs, path)?.toString("utf8")),
      catch: (error) => new FileSystemError({ message: `Failed to read file: ${String(error)}` }),
    }),
  writeFile: (path, contents, options) =>
    Effect.try({
      try: () => replace(fs, path, contents, options),
      catch: (error) => new FileSystemError({ message: `Failed to write file: ${String(error)}` }),
    }),
})

/** One file with secret contents. Every operation throws the OS's error. */
export interface PrivateFile {
  readonly read: () => Buffer | undefined
  readonly write: (bytes: Uint8Array) => void
  readonly remove: () => void
}

export const makePrivateFile = (path: string, fs: typeof nodeFs = nodeFs): PrivateFile => ({
  read: () => readIfPresent(fs, path),
  write: (bytes) => {
    const options = { mode: PRIVATE_FILE_MODE }
    try {
      replace(fs, path, bytes, options)
    } catch (error) {
      // On Windows, a virus scanner that is reading the new file keeps it from being renamed.
      if (!Predicate.hasProperty(error, "syscall") || error.syscall !== "rename") throw error
      fs.writeFileSync(path, bytes, options)
    }
    // Writing to a leftover temporary file doesn't change its mode.
    fs.chmodSync(path, PRIVATE_FILE_MODE)
  },
  remove: () => {
    fs.rmSync(path, { force: true })
    fs.rmSync(`${path}.tmp`, { force: true })
  },
})
