import * as fs from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test } from "vitest"
import { OWNER_ONLY_MODE } from "../storage/scratch-folder.fixture.ts"
import { makeLogFileSink } from "./log-file-sink.ts"

const setUp = (maxBytes = 1_000_000) => {
  const root = fs.mkdtempSync(join(tmpdir(), "orvo-log-"))
  onTestFinished(() => fs.rmSync(root, { recursive: true }))
  const directory = join(root, "logs")
  const failures: Array<Error> = []
  const sink = makeLogFileSink({ directory, fs, join, maxBytes, onWriteFailure: (error) => failures.push(error) })
  return { sink, directory, failures, read: (name = "orvo.log") => fs.readFileSync(join(directory, name), "utf8") }
}

test("makes its folder, masks what it is given, and keeps the file private", () => {
  const { read, sink } = setUp()
  sink.write("token=abc\n")
  expect(read()).toBe("token=<redacted>\n")
  expect(fs.statSync(sink.activeFilePath).mode & 0o777).toBe(OWNER_ONLY_MODE)
})

test("keeps one older file, and rotates only when a line doesn't fit", () => {
  const { read, sink } = setUp(8)
  for (const line of ["longer than all\n", "one\n", "two\n"]) sink.write(line)
  expect([read("orvo.old.log"), read()]).toEqual(["longer than all\n", "one\ntwo\n"])
  sink.write("three\n")
  expect([read("orvo.old.log"), read()]).toEqual(["one\ntwo\n", "three\n"])
})

test("cuts a line at 64 KiB, between characters", () => {
  const { read, sink } = setUp()
  sink.write(`${"€".repeat(24_000)}\n`)
  expect(read()).toBe(`${"€".repeat(21_845)}…[truncated]\n`)
})

test("reports the first failure of each series", () => {
  const { directory, failures, sink } = setUp()
  for (const reported of [1, 2]) {
    fs.rmSync(directory, { recursive: true, force: true })
    fs.writeFileSync(directory, "in the way")
    sink.write("lost\n")
    sink.write("lost\n")
    expect(failures).toHaveLength(reported)
    fs.rmSync(directory)
    sink.write("written\n")
  }
  expect(failures[0]?.message).toContain("EEXIST")
})
