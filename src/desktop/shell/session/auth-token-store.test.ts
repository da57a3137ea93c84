import * as nodeFs from "node:fs"
import { readdirSync, readFileSync, statSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { expect, test } from "vitest"
import { makeLogger } from "../../common/logger.ts"
import { makeTestRuntime } from "../../common/test-runtime.fixture.ts"
import type { EncryptedStorage } from "../../platform/encrypted-storage.ts"
import { makePrivateFile } from "../../platform/file-system.ts"
import { makeScratchFolder, OWNER_ONLY_MODE } from "../storage/scratch-folder.fixture.ts"
import { makeAuthTokenStore, makeHermeticAuthTokenStore, selectAuthTokenStore } from "./auth-token-store.ts"
import { testEncryption } from "./encryption.fixture.ts"

const token = { token: "secret-access", expiresAt: 5, refreshToken: "secret-refresh" }
const fail = (): never => {
  throw new Error("no")
}

const setUp = () => {
  const folder = makeScratchFolder()
  const path = join(folder, "auth-token.enc")
  const { logs, runFork } = makeTestRuntime()
  const open = (encryption: Partial<EncryptedStorage> = {}, fs: Partial<typeof nodeFs> = {}) =>
    makeAuthTokenStore({
      encryption: { ...testEncryption, ...encryption },
      file: makePrivateFile(path, { ...nodeFs, ...fs }),
      logger: makeLogger(runFork),
    })
  return { folder, path, logs, open }
}

test("keeps the tokens encrypted and private, until it is cleared", () => {
  const { folder, open, path } = setUp()
  writeFileSync(`${path}.tmp`, "left behind", { mode: 0o644 })
  expect(open().persist(token)).toEqual({ kind: "persisted" })
  expect(testEncryption.decryptString(readFileSync(path))).toBe(JSON.stringify(token))
  expect([statSync(path).mode & 0o777, open().load()]).toEqual([OWNER_ONLY_MODE, { kind: "loaded", token }])
  open().clear()
  expect([open().load(), readdirSync(folder)]).toEqual([{ kind: "none" }, []])
})

test("writes nothing without encryption", () => {
  const { folder, open } = setUp()
  const outcome = open({ isEncryptionAvailable: () => false }).persist(token)
  expect([outcome, readdirSync(folder)]).toEqual([{ kind: "failed", reason: "encryption_unavailable" }, []])
})

test("an interrupted write leaves the user signed in", () => {
  const { open } = setUp()
  open().persist(token)
  const breaking = open({}, { writeFileSync: (path) => (writeFileSync(path, "half"), fail()) })
  expect(breaking.persist({ ...token, expiresAt: 6 })).toEqual({ kind: "failed", reason: "write_failed" })
  expect(open().load()).toEqual({ kind: "loaded", token })
})

test("keeps new tokens also while the OS refuses to rename their file", () => {
  const { open } = setUp()
  open().persist(token)
  const renameSync = () => {
    throw Object.assign(new Error("EPERM"), { syscall: "rename" })
  }
  const renewed = { ...token, refreshToken: "secret-next" }
  expect(open({}, { renameSync }).persist(renewed)).toEqual({ kind: "persisted" })
  expect(open().load()).toEqual({ kind: "loaded", token: renewed })
})

test.each<[string, Partial<EncryptedStorage>, Partial<typeof nodeFs>]>([
  ["read_failed", {}, { readFileSync: fail }],
  ["encryption_unavailable", { isEncryptionAvailable: fail }, {}],
  ["decrypt_failed", { decryptString: fail }, {}],
  ["corrupt", { decryptString: () => '{"token":"secret-access"' }, {}],
])("a load fails as %s, keeps the file and logs no secret", (reason, encryption, fs) => {
  const { logs, open } = setUp()
  open().persist(token)
  expect(open(encryption, fs).load()).toEqual({ kind: "failed", reason })
  expect([logs.length, open().load().kind]).toEqual([1, "loaded"])
  expect(JSON.stringify(logs)).not.toContain("secret")
})

test.each([
  [false, () => "dev", "dev"],
  [false, () => " ", "stored"],
  [true, fail, "stored"],
])("only an unpackaged build takes a token from its environment (%#)", (isPackaged, readHermeticToken, expected) => {
  const { hermetic, store } = selectAuthTokenStore({
    isPackaged,
    readHermeticToken,
    onHermeticSelected: () => {},
    makePersistent: () => makeHermeticAuthTokenStore("stored"),
  })
  expect([hermetic, store.load()]).toMatchObject([expected === "dev", { token: { token: expected } }])
})
