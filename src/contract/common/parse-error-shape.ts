import { Schema, type SchemaIssue } from "effect"

export const MAX_ISSUES = 8

const KINDS: Readonly<Record<SchemaIssue.Issue["_tag"], string>> = {
  MissingKey: "Missing",
  UnexpectedKey: "Unexpected",
  InvalidType: "Type",
  AnyOf: "Type",
  OneOf: "Type",
  InvalidValue: "Refinement",
  Filter: "Refinement",
  Forbidden: "Forbidden",
  Encoding: "Transformation",
  Composite: "Composite",
  Pointer: "Composite",
}

const describe = (issue: SchemaIssue.Issue, path: ReadonlyArray<PropertyKey>): ReadonlyArray<string> => {
  if (issue._tag === "Pointer") return describe(issue.issue, [...path, ...issue.path])
  if (issue._tag === "Encoding") return describe(issue.issue, path)
  if ((issue._tag === "Composite" || issue._tag === "AnyOf") && issue.issues.length > 0) {
    return issue.issues.flatMap((inner) => describe(inner, path))
  }
  return [`${path.map(String).join(".") || "<root>"}: ${KINDS[issue._tag]}`]
}

/**
 * Summarises a decoding error for the log: the paths and kinds of its issues, never the values, which may be secret.
 */
export const parseErrorShape = (error: Schema.SchemaError): string => {
  const issues = describe(error.issue, [])
  const more = issues.length - MAX_ISSUES
  return [...issues.slice(0, MAX_ISSUES), ...(more > 0 ? [`(+${more} more)`] : [])].join("; ")
}

/** Decodes what another process sent. A failure holds every issue, for `parseErrorShape`. */
export const decodePayload = <S extends Schema.ConstraintDecoder<unknown>>(schema: S) =>
  Schema.decodeUnknownResult(schema, { errors: "all" })
