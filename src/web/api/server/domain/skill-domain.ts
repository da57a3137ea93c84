/*
 * Defines a skill as it is stored, created, changed and handed on for use. Skill and NewSkill
 * share the wording and ownership fields, and the update schemas make their fields optional so
 * that a change names only what it touches. The managed variants are derived from the request
 * schemas, so they follow edits made there.
 */
import { Schema, Struct } from "effect"
import { defaulted, NullableText, nullWhenAbsent } from "#contract/common/field-kinds.ts"
import { OrganizationId, UserId } from "#contract/common/identifiers.ts"
import { ManagedSkillPatch, NewManagedSkillRequest, SkillId, SkillMode } from "../../skills/skill.ts"

// The backend's own records of skills. No endpoint carries them.

const wording = { name: Schema.String, description: Schema.String, body: Schema.String }
/** A skill with an owner is private to that user. */
const people = { createdByUserId: UserId, ownerUserId: Schema.NullOr(UserId) }

export const Skill = Schema.Struct({
  id: SkillId,
  organizationId: OrganizationId,
  ...wording,
  mode: SkillMode,
  enabled: Schema.Boolean,
  ...people,
  startsOn: Schema.Boolean,
  sharedAt: nullWhenAbsent(Schema.Date),
  createdAt: Schema.Date,
  updatedAt: Schema.Date,
})
export type Skill = typeof Skill.Type

/**
 * The body may be null here, though a stored skill always has one, so check it before using the
 * text.
 */
export const ComposableSkill = Schema.Struct({
  id: Schema.String,
  name: Schema.String,
  description: Schema.String,
  mode: SkillMode,
  body: NullableText,
})
export type ComposableSkill = typeof ComposableSkill.Type

export const NewSkill = Schema.Struct({
  ...wording,
  mode: defaulted(SkillMode, "convention"),
  enabled: defaulted(Schema.Boolean, true),
  ...people,
  startsOn: defaulted(Schema.Boolean, true),
})
export type NewSkill = typeof NewSkill.Type

/**
 * An absent ownerUserId and a null one are different: absent says nothing about the owner, while
 * null is the value of a skill without one. Testing for a falsy value would confuse the two.
 */
export const SkillUpdate = Schema.Struct({
  description: Schema.optionalKey(Schema.String),
  body: Schema.optionalKey(Schema.String),
  enabled: Schema.optionalKey(Schema.Boolean),
  ownerUserId: Schema.optionalKey(Schema.NullOr(UserId)),
})
export type SkillUpdate = typeof SkillUpdate.Type

export const ManagedSkillUpdate = Schema.Struct({ ...SkillUpdate.fields, name: Schema.optionalKey(Schema.String) })
export type ManagedSkillUpdate = typeof ManagedSkillUpdate.Type

/**
 * Dropping body from the fields and building a new struct leaves behind any check attached to the
 * patch schema itself.
 */
export const ManagedSkillChange = Schema.Struct(Struct.omit(ManagedSkillPatch.fields, ["body"]))
export type ManagedSkillChange = typeof ManagedSkillChange.Type

export const NewManagedSkill = NewManagedSkillRequest
export type NewManagedSkill = typeof NewManagedSkill.Type
