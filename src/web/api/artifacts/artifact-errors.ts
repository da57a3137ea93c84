/*
 * Binds each artifact failure to a tag and an HTTP status. Every class passes itself to `apiError`
 * as a type argument, so the error is typed as its own class. The artifact endpoints list these
 * classes as the failures they can answer with.
 */
import { apiError } from "../common/api-error.ts"

export class ArtifactNotFound extends apiError<ArtifactNotFound>()("ArtifactNotFound", 404) {}

export class AlreadyPromoted extends apiError<AlreadyPromoted>()("AlreadyPromoted", 200) {}

/** A list was requested with neither a thread nor a workspace. */
export class MissingScopeFilter extends apiError<MissingScopeFilter>()("MissingScopeFilter", 400) {}

/**
 * Shares status 400 with `MissingScopeFilter`, so a client has to look at the tag to tell the two
 * apart.
 */
export class InvalidArtifactName extends apiError<InvalidArtifactName>()("InvalidArtifactName", 400) {}

export class ArtifactExportNotPermitted extends apiError<ArtifactExportNotPermitted>()(
  "ArtifactExportNotPermitted",
  403,
) {}

export class ArtifactNotExportable extends apiError<ArtifactNotExportable>()("ArtifactNotExportable", 409) {}

export class ArtifactExportTooLarge extends apiError<ArtifactExportTooLarge>()("ArtifactExportTooLarge", 413) {}

export class ArtifactExportFailed extends apiError<ArtifactExportFailed>()("ArtifactExportFailed", 502) {}
