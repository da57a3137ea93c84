import { Option, Schema } from "effect"

const decodeClaims = Schema.decodeOption(Schema.fromJsonString(Schema.Struct({ sub: Schema.String })))

/** The user whom one of our own access tokens names. Its signature is the backend's to check. */
export const tokenSubject = (token: string | null | undefined): string | null => {
  const payload = Buffer.from(token?.split(".")[1] ?? "", "base64url").toString("utf8")
  return Option.getOrNull(Option.map(decodeClaims(payload), ({ sub }) => sub))
}
