import { Schema } from "effect"
import { readableItems } from "#contract/common/readable-items.ts"
import { defaulted, NullableText, nullWhenAbsent, UuidText } from "#contract/common/field-kinds.ts"

export const SkillId = UuidText.pipe(Schema.brand("SkillId"))
export type SkillId = typeof SkillId.Type

/** The system skill that helps to write skills. System skills have fixed ids, which are no UUIDs. */
export const CREATE_SKILL_ID = "create-skill"

export const SkillMode = Schema.Literals(["convention", "procedure"])
export type SkillMode = typeof SkillMode.Type

const SkillKind = Schema.Literals(["system", "org"])

export const SkillScope = Schema.Literals(["owner", "organization"])
export type SkillScope = typeof SkillScope.Type

export const SkillAuthor = Schema.Struct({ userId: Schema.String, displayName: NullableText, isCaller: Schema.Boolean })
export type SkillAuthor = typeof SkillAuthor.Type

export const ManagedSkill = Schema.Struct({
  id: Schema.String,
  kind: SkillKind,
  name: Schema.String,
  description: Schema.String,
  mode: SkillMode,
  enabled: Schema.Boolean,
  ready: Schema.Boolean,
  duplicable: Schema.Boolean,
  author: Schema.NullOr(SkillAuthor),
  version: NullableText,
  /** Null while the caller has never chosen. */
  onForMe: nullWhenAbsent(Schema.Boolean),
  scope: defaulted(SkillScope, "organization"),
  canChangeScope: defaulted(Schema.Boolean, false),
  canManage: defaulted(Schema.Boolean, false),
  /** Who would own the skill if it were made private. */
  privateOwner: nullWhenAbsent(Schema.Literals(["creator", "caller"])),
  sharedAt: nullWhenAbsent(Schema.String),
  createdAt: NullableText,
  updatedAt: NullableText,
})
export type ManagedSkill = typeof ManagedSkill.Type

export const ManagedSkillList = Schema.Struct({
  skills: readableItems(ManagedSkill),
  canAddSkills: Schema.Literal(true),
})
export type ManagedSkillList = typeof ManagedSkillList.Type

/** A skill in the composer's menu. */
export const InvocableSkill = Schema.Struct({
  id: Schema.String,
  key: Schema.String,
  slug: Schema.String,
  name: Schema.String,
  description: Schema.String,
  kind: SkillKind,
  ready: Schema.Boolean,
})
export type InvocableSkill = typeof InvocableSkill.Type

/** The whole skill as one text: front matter and body. */
export const SkillDocument = Schema.Struct({ text: Schema.String, updatedAt: NullableText })
export type SkillDocument = typeof SkillDocument.Type

export const SaveSkillDocumentRequest = Schema.Struct({
  text: Schema.String,
  /** The `updatedAt` of the version that the editor has loaded. */
  expectedUpdatedAt: Schema.optionalKey(NullableText),
})
export type SaveSkillDocumentRequest = typeof SaveSkillDocumentRequest.Type

export const ManagedSkillPatch = Schema.Struct({
  name: Schema.optionalKey(Schema.String),
  description: Schema.optionalKey(Schema.String),
  enabled: Schema.optionalKey(Schema.Boolean),
  shared: Schema.optionalKey(Schema.Boolean),
  /**
   * The body can only be changed through the document. If the key were dropped like unknown ones, it would seem to have
   * been saved.
   */
  body: Schema.optionalKey(Schema.Never),
})
export type ManagedSkillPatch = typeof ManagedSkillPatch.Type

export const NewManagedSkillRequest = Schema.Struct({
  name: Schema.String,
  description: Schema.optionalKey(Schema.String),
  body: Schema.String,
})
export type NewManagedSkillRequest = typeof NewManagedSkillRequest.Type

export const SkillUploadRequest = Schema.Struct({ text: Schema.String })
export type SkillUploadRequest = typeof SkillUploadRequest.Type

/** The changes that an import made to the document. */
export const SkillImportReport = Schema.Struct({
  droppedKeys: Schema.Array(Schema.String),
  substitutions: Schema.Array(Schema.Struct({ from: Schema.String, to: Schema.String, count: Schema.Finite })),
  /** How often the body points to files beside it, which aren't imported. */
  linkedFiles: Schema.Finite,
  descriptionCut: Schema.Boolean,
  provenanceStripped: Schema.Boolean,
})
export type SkillImportReport = typeof SkillImportReport.Type

export const SkillUploadResult = Schema.Struct({ skill: ManagedSkill, report: SkillImportReport })
export type SkillUploadResult = typeof SkillUploadResult.Type
