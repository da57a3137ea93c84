import { Data } from "effect"

export class PkceError extends Data.TaggedError("PkceError")<{ readonly message: string; readonly cause: unknown }> {}

export interface PkcePair {
  readonly codeVerifier: string
  readonly codeChallenge: string
}

const base64Url = (bytes: Uint8Array): string =>
  btoa(String.fromCharCode(...bytes))
    .replaceAll("+", "-")
    .replaceAll("/", "_")
    .replaceAll("=", "")

/** A verifier and its S256 challenge (RFC 7636). Rejects with `PkceError`, as on a page that isn't a secure context. */
export const generatePkceChallenge = async (): Promise<PkcePair> => {
  try {
    const codeVerifier = base64Url(crypto.getRandomValues(new Uint8Array(32)))
    const digest = await crypto.subtle.digest("SHA-256", new TextEncoder().encode(codeVerifier))
    return { codeVerifier, codeChallenge: base64Url(new Uint8Array(digest)) }
  } catch (cause) {
    throw new PkceError({ message: "Failed to generate PKCE challenge", cause })
  }
}
