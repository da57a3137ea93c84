import { createHash, createPrivateKey, createPublicKey, generateKeyPairSync, sign, verify } from "node:crypto"
import { mkdirSync, readFileSync, writeFileSync } from "node:fs"
import { dirname } from "node:path"

const base64url = (data: string | Buffer) => Buffer.from(data).toString("base64url")
const decode = (part: string | undefined) => JSON.parse(Buffer.from(part ?? "", "base64url").toString("utf8"))

const makeKey = (): string =>
  generateKeyPairSync("rsa", { modulusLength: 2048 }).privateKey.export({ type: "pkcs8", format: "pem" }) as string

/** For all backends of this process without a file of their own, because a key takes long to make. */
let temporaryKey: string | undefined

/** The key is stored in a file, so that users stay signed in after a restart of the local backend. */
const readOrMakeKey = (path: string | undefined): string => {
  if (!path) return (temporaryKey ??= makeKey())
  try {
    return readFileSync(path, "utf8")
  } catch {
    const key = makeKey()
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(path, key, { mode: 0o600 })
    return key
  }
}

export interface Claims {
  readonly sub: string
  readonly use: "access" | "refresh" | "id" | "session"
  /** Seconds since 1970. */
  readonly exp: number
  readonly [claim: string]: unknown
}

/** Signs and verifies the tokens of the local identity service (JWT, RS256). */
export const makeTokens = (now: () => number, keyFile: string | undefined) => {
  let keys: { readonly secret: ReturnType<typeof createPrivateKey>; readonly id: string } | undefined
  // Created on demand, because most tests don't use these tokens.
  const getKeys = () => {
    if (!keys) {
      const secret = createPrivateKey(readOrMakeKey(keyFile))
      const publicDer = createPublicKey(secret).export({ type: "spki", format: "der" })
      keys = { secret, id: createHash("sha256").update(publicDer).digest("hex").slice(0, 16) }
    }
    return keys
  }
  return {
    issue: (claims: Claims): string => {
      const { id, secret } = getKeys()
      const content = `${base64url(JSON.stringify({ alg: "RS256", typ: "JWT", kid: id }))}.${base64url(JSON.stringify(claims))}`
      return `${content}.${base64url(sign("sha256", Buffer.from(content), secret))}`
    },
    /** Returns the claims of a valid token, else undefined. */
    read: (token: string): Claims | undefined => {
      const [header, body, signature] = token.split(".")
      const content = Buffer.from(`${header}.${body}`)
      const isOurs = verify(
        "sha256",
        content,
        createPublicKey(getKeys().secret),
        Buffer.from(signature ?? "", "base64url"),
      )
      if (!isOurs) return undefined
      const claims = decode(body) as Claims
      return claims.exp * 1000 > now() ? claims : undefined
    },
    publicKeys: () => {
      const { id, secret } = getKeys()
      return { keys: [{ ...createPublicKey(secret).export({ format: "jwk" }), use: "sig", alg: "RS256", kid: id }] }
    },
  }
}
export type Tokens = ReturnType<typeof makeTokens>
