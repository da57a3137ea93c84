import { Schema } from "effect"

/** A single filter, so that a form that collects all issues still gets one message per field. */
const isCredential = (name: "Key" | "Secret", limit: number) =>
  Schema.makeFilter<string>((text) => {
    if (text !== text.trim()) return `The ${name} must not start or end with a space.`
    if (text === "") return `Enter the ${name} from your connector application.`
    if (text.length > limit) return `That ${name} is too long (limit ${limit} characters).`
    return (
      /^[!-~]+$/.test(text) ||
      `The ${name} must be the printable characters the provider showed — no spaces or line breaks.`
    )
  })

/** The client credentials of an OAuth application that the organisation has registered with the connector. */
export const OrganizationCredentialInput = Schema.Struct({
  clientId: Schema.String.check(isCredential("Key", 512)),
  clientSecret: Schema.RedactedFromValue(
    Schema.String.annotate({ message: "clientSecret must be a string" }).check(isCredential("Secret", 1024)),
  ),
})
export type OrganizationCredentialInput = typeof OrganizationCredentialInput.Type
