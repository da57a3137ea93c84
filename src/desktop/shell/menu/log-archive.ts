import type * as NodeFs from "node:fs"
import { Effect, Schema } from "effect"
import { strToU8, zipSync } from "fflate"
import { BREADCRUMB_FILE_NAME } from "../guards/breadcrumb-writer.ts"
import { LOG_FILE_NAMES } from "../logging/log-file-sink.ts"
import { escapeLineBreaks } from "../logging/log-line.ts"
import { redactProxy } from "../logging/redaction.ts"

export const METADATA_ENTRY_NAME = "metadata.txt"
const ARCHIVE_FILE_MODE = 0o600

export class LogArchiveError extends Schema.TaggedError<LogArchiveError>()("LogArchiveError", {
  message: Schema.String,
}) {}

export interface LogArchive {
  readonly archivePath: string
  readonly archiveName: string
  readonly includedFiles: ReadonlyArray<string>
}

interface ExportFacts {
  readonly appVersion: string
  readonly platform: string
  readonly arch: string
  readonly now: Date
  readonly proxy: string
}

export interface LogArchiveOptions extends ExportFacts {
  readonly logsDirectory: string
  readonly breadcrumbDirectory: string
  readonly downloadsDirectory: string
  readonly fs: Pick<typeof NodeFs, "existsSync" | "readFileSync" | "writeFileSync">
  readonly join: (directory: string, fileName: string) => string
}

export const metadataContents = (metadata: ExportFacts & Pick<LogArchive, "includedFiles">): string =>
  [
    `Application version: ${metadata.appVersion}`,
    `Platform: ${metadata.platform} ${metadata.arch}`,
    `Created: ${metadata.now.toISOString()}`,
    `Log files: ${metadata.includedFiles.join(", ") || "(none found)"}`,
    `Proxy: ${redactProxy(metadata.proxy)}`,
  ]
    .map((line) => `${escapeLineBreaks(line)}\n`)
    .join("")

const twoDigitsEach = (...parts: ReadonlyArray<number>) => parts.map((part) => String(part).padStart(2, "0")).join("")

/** In local time, so that the user recognises the file. */
export const archiveFileName = (date: Date): string => {
  const day = twoDigitsEach(date.getFullYear(), date.getMonth() + 1, date.getDate())
  return `orvo-logs-${day}-${twoDigitsEach(date.getHours(), date.getMinutes(), date.getSeconds())}.zip`
}

const writeArchive = (options: LogArchiveOptions): LogArchive => {
  const { fs, join } = options
  const found = [
    ...LOG_FILE_NAMES.map((name) => ({ name, path: join(options.logsDirectory, name) })),
    { name: BREADCRUMB_FILE_NAME, path: join(options.breadcrumbDirectory, BREADCRUMB_FILE_NAME) },
  ].filter(({ path }) => fs.existsSync(path))
  const includedFiles = found.map(({ name }) => name)
  const entries = {
    // Copied unchanged: they were masked when they were written.
    ...Object.fromEntries(found.map(({ name, path }) => [name, fs.readFileSync(path)])),
    [METADATA_ENTRY_NAME]: strToU8(metadataContents({ ...options, includedFiles })),
  }
  const archiveName = archiveFileName(options.now)
  const archivePath = join(options.downloadsDirectory, archiveName)
  fs.writeFileSync(archivePath, zipSync(entries), { mode: ARCHIVE_FILE_MODE })
  return { archivePath, archiveName, includedFiles }
}

export const buildLogArchive = (options: LogArchiveOptions): Effect.Effect<LogArchive, LogArchiveError> =>
  Effect.try({ try: () => writeArchive(options), catch: (cause) => new LogArchiveError({ message: String(cause) }) })
