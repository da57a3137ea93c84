import { spawnSync } from "node:child_process"
import * as fs from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { Effect } from "effect"
import { strFromU8, unzipSync } from "fflate"
import { expect, onTestFinished, test } from "vitest"
import { OWNER_ONLY_MODE } from "../storage/scratch-folder.fixture.ts"
import { buildLogArchive, type LogArchiveOptions } from "./log-archive.ts"

const now = new Date(2026, 0, 2, 0, 3, 4)

const setUp = (files: Record<string, string>): LogArchiveOptions => {
  const root = fs.mkdtempSync(join(tmpdir(), "orvo-archive-"))
  onTestFinished(() => fs.rmSync(root, { recursive: true }))
  for (const folder of ["logs", "data"]) fs.mkdirSync(join(root, folder))
  for (const [path, text] of Object.entries(files)) fs.writeFileSync(join(root, path), text)
  return {
    logsDirectory: join(root, "logs"),
    breadcrumbDirectory: join(root, "data"),
    downloadsDirectory: root,
    fs,
    join,
    appVersion: "1.2.3\nforged",
    platform: "darwin",
    arch: "arm64",
    now,
    proxy: "PROXY jo:pw@proxy.example:80",
  }
}

const entriesOf = (path: string) =>
  Object.entries(unzipSync(fs.readFileSync(path))).map(([name, bytes]) => [name, strFromU8(bytes)])

const ALL = { "data/stdio-guard.log": "crumb", "logs/orvo.old.log": "old", "logs/orvo.log": "new €" }

test("holds the logs and the facts about the app, for its owner alone", () => {
  const { archiveName, archivePath } = Effect.runSync(buildLogArchive(setUp(ALL)))
  expect(archiveName).toBe("orvo-logs-20260102-000304.zip")
  expect(fs.statSync(archivePath).mode & 0o777).toBe(OWNER_ONLY_MODE)
  const metadata = `Application version: 1.2.3\\nforged
Platform: darwin arm64
Created: ${now.toISOString()}
Log files: orvo.log, orvo.old.log, stdio-guard.log
Proxy: PROXY <redacted>@proxy.example:80
`
  expect(entriesOf(archivePath)).toEqual([
    ["orvo.log", "new €"],
    ["orvo.old.log", "old"],
    ["stdio-guard.log", "crumb"],
    ["metadata.txt", metadata],
  ])
})

test.skipIf(spawnSync("unzip", ["-v"]).error)("opens in the system's unzip", () => {
  const { archivePath } = Effect.runSync(buildLogArchive(setUp(ALL)))
  const unzipped = spawnSync("unzip", ["-p", archivePath, "*.log"], { encoding: "utf8" })
  expect(unzipped).toMatchObject({ status: 0, stdout: "new €oldcrumb" })
})

test("missing logs are no error; a missing Downloads folder is", () => {
  const options = setUp({})
  const { archivePath } = Effect.runSync(buildLogArchive(options))
  expect(entriesOf(archivePath)).toEqual([["metadata.txt", expect.stringContaining("Log files: (none found)\n")]])
  const failing = buildLogArchive({ ...options, downloadsDirectory: join(options.downloadsDirectory, "gone") })
  expect(Effect.runSync(Effect.flip(failing)).message).toContain("ENOENT")
})
