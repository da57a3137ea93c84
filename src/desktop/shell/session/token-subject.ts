import { Option, Schema } from "effect"

const decodeClaims = Schema.decodeOption(Schema.fromJsonString(Schema.Struct({ sub: Schema.String })))

/** The user id in one of our own access tokens. Only the backend verifies the signature. */
export const tokenSubject = (token: string | null | undefined): string | null => {
  const payload = Buffer.from(token?.split(".")[1] ?? "", "base64url").toString("utf8")
  return Option.getOrNull(Option.map(decodeClaims(payload), ({ sub }) => sub))
}
