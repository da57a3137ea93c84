/*
 * Pairs each skill error's tag with its HTTP status. Four errors share 409 and three share 422, so
 * a client must use the tag to tell them apart.
 */
import { apiError } from "../common/api-error.ts"

export class SkillNotFound extends apiError<SkillNotFound>()("SkillNotFound", 404) {}

export class SkillNameConflict extends apiError<SkillNameConflict>()("SkillNameConflict", 409) {}

export class SkillChangedElsewhere extends apiError<SkillChangedElsewhere>()("SkillChangedElsewhere", 409) {}

export class SkillReadOnly extends apiError<SkillReadOnly>()("SkillReadOnly", 409) {}

export class SkillNotDuplicable extends apiError<SkillNotDuplicable>()("SkillNotDuplicable", 409) {}

export class ImportInvalid extends apiError<ImportInvalid>()("ImportInvalid", 422) {}

export class DocumentInvalid extends apiError<DocumentInvalid>()("DocumentInvalid", 422) {}

export class InvalidSkillInput extends apiError<InvalidSkillInput>()("InvalidSkillInput", 422) {}

/**
 * Covers both an overlong document and a body that outgrows the limit once its import section is
 * added.
 */
export class ImportTooLarge extends apiError<ImportTooLarge>()("ImportTooLarge", 413) {}
