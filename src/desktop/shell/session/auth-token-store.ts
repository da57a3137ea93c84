import { join } from "node:path"
import { Option, Result, Schema } from "effect"
import { formatError } from "../../common/cause-chain.ts"
import type { Logger } from "../../common/logger.ts"
import type { EncryptedStorage } from "../../platform/encrypted-storage.ts"
import { makePrivateFile, type PrivateFile } from "../../platform/file-system.ts"

const TOKEN_FILE = "auth-token.enc"
export const HERMETIC_TOKEN_LIFETIME_MS = 365 * 24 * 60 * 60 * 1000

export const PersistedToken = Schema.Struct({
  token: Schema.String,
  /** Epoch milliseconds. */
  expiresAt: Schema.Finite,
  refreshToken: Schema.optionalKey(Schema.String),
})
export type PersistedToken = typeof PersistedToken.Type

const TokenText = Schema.fromJsonString(PersistedToken)

export class AuthTokenStoreError extends Schema.TaggedError<AuthTokenStoreError>()("AuthTokenStoreError", {
  message: Schema.String,
  cause: Schema.Unknown,
}) {}

type Failed<Reason> = { readonly kind: "failed"; readonly reason: Reason }

type LoadOutcome =
  | { readonly kind: "none" }
  | { readonly kind: "loaded"; readonly token: PersistedToken }
  | Failed<"read_failed" | "encryption_unavailable" | "decrypt_failed" | "corrupt">

type PersistOutcome = { readonly kind: "persisted" } | Failed<"encryption_unavailable" | "write_failed">

export interface AuthTokenStore {
  readonly load: () => LoadOutcome
  readonly persist: (token: PersistedToken) => PersistOutcome
  readonly clear: () => void
}

const attempt = <A>(message: string, action: () => A): Result.Result<A, AuthTokenStoreError> =>
  Result.try({ try: action, catch: (cause) => new AuthTokenStoreError({ message, cause }) })

export interface AuthTokenStoreDeps {
  readonly encryption: EncryptedStorage
  readonly file: PrivateFile
  readonly logger: Logger
}

/** Keeps the session across restarts, always encrypted. */
export const makeAuthTokenStore = ({ encryption, file, logger }: AuthTokenStoreDeps): AuthTokenStore => {
  const canEncrypt = (): boolean => Result.getOrElse(Result.try(encryption.isEncryptionAvailable), () => false)
  const warn = (what: string, error?: AuthTokenStoreError): void =>
    logger.warn(`AuthTokenStore: ${what}`, error && { error: formatError(error) })
  const failed = <const Reason>(reason: Reason, what: string, error?: AuthTokenStoreError): Failed<Reason> => {
    warn(what, error)
    return { kind: "failed", reason }
  }

  return {
    load: () => {
      const read = attempt("Failed to read token file", file.read)
      if (Result.isFailure(read)) return failed("read_failed", "failed to read persisted token, ignoring", read.failure)
      const bytes = read.success
      if (bytes === undefined) return { kind: "none" }
      if (!canEncrypt()) {
        return failed("encryption_unavailable", "persisted token exists but OS encryption is unavailable, ignoring")
      }
      const text = attempt("Failed to decrypt token", () => encryption.decryptString(bytes))
      if (Result.isFailure(text)) {
        return failed("decrypt_failed", "failed to decrypt persisted token, ignoring", text.failure)
      }
      // The decoding error isn't logged, because it may quote the tokens.
      return Option.match(Schema.decodeOption(TokenText)(text.success), {
        onNone: (): LoadOutcome => failed("corrupt", "failed to decode persisted token, ignoring"),
        onSome: (token) => ({ kind: "loaded", token }),
      })
    },
    persist: (token) => {
      if (!canEncrypt()) {
        return failed("encryption_unavailable", "OS encryption unavailable, refusing to persist token in plaintext")
      }
      const written = attempt("Failed to encrypt/write token", () =>
        file.write(encryption.encryptString(Schema.encodeSync(TokenText)(token))),
      )
      return Result.isSuccess(written)
        ? { kind: "persisted" }
        : failed("write_failed", "failed to persist token", written.failure)
    },
    clear: () => {
      const removed = attempt("Failed to clear token", file.remove)
      if (Result.isFailure(removed)) warn("failed to clear persisted token", removed.failure)
    },
  }
}

export const makePersistentStore = ({
  userDataFolder,
  ...deps
}: Omit<AuthTokenStoreDeps, "file"> & { readonly userDataFolder: string }): AuthTokenStore =>
  makeAuthTokenStore({ ...deps, file: makePrivateFile(join(userDataFolder, TOKEN_FILE)) })

/** For development: holds a given token that doesn't expire and is never written to disk. */
export const makeHermeticAuthTokenStore = (token: string, now: () => number = Date.now): AuthTokenStore => {
  let isCleared = false
  return {
    load: () =>
      isCleared
        ? { kind: "none" }
        : { kind: "loaded", token: { token, expiresAt: now() + HERMETIC_TOKEN_LIFETIME_MS } },
    persist: () => ({ kind: "persisted" }),
    clear: () => void (isCleared = true),
  }
}

export interface AuthTokenStoreChoice {
  readonly isPackaged: boolean
  /** Reads `ORVO_DEV_HERMETIC_TOKEN`. Never called in a packaged build. */
  readonly readHermeticToken: () => string | undefined
  readonly onHermeticSelected: () => void
  readonly makePersistent: () => AuthTokenStore
}

export const selectAuthTokenStore = (
  choice: AuthTokenStoreChoice,
): { readonly store: AuthTokenStore; readonly hermetic: boolean } => {
  const token = choice.isPackaged ? undefined : choice.readHermeticToken()
  if (!token?.trim()) return { store: choice.makePersistent(), hermetic: false }
  choice.onHermeticSelected()
  return { store: makeHermeticAuthTokenStore(token), hermetic: true }
}
