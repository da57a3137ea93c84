import { Schema } from "effect"
import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { readableItems } from "#contract/common/readable-items.ts"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { Authorization } from "../common/authorization.ts"
import { PathText } from "../common/fields.ts"
import { InsufficientRole, RoleCheckFailed } from "../team/membership-errors.ts"
import {
  DocumentInvalid,
  ImportInvalid,
  ImportTooLarge,
  InvalidSkillInput,
  SkillChangedElsewhere,
  SkillNameConflict,
  SkillNotDuplicable,
  SkillNotFound,
  SkillReadOnly,
} from "./skill-errors.ts"
import {
  InvocableSkill,
  ManagedSkill,
  ManagedSkillList,
  ManagedSkillPatch,
  NewManagedSkillRequest,
  SaveSkillDocumentRequest,
  SkillDocument,
  SkillUploadRequest,
  SkillUploadResult,
} from "./skill.ts"

const params = { id: PathText }
const managingErrors = [SkillNotFound, SkillReadOnly, InsufficientRole, RoleCheckFailed] as const
const editingErrors = [...managingErrors, SkillNameConflict, SkillChangedElsewhere] as const
const addingErrors = [SkillNotFound, SkillNameConflict] as const

export class SkillsGroup extends HttpApiGroup.make("skills")
  .add(
    HttpApiEndpoint.get("listInvocableSkills", "/skills/invocable", {
      success: Schema.Struct({ skills: readableItems(InvocableSkill) }),
    }),
    HttpApiEndpoint.get("listManagedSkills", "/skills", { success: ManagedSkillList }),
    HttpApiEndpoint.get("getSkillDocument", "/skills/:id/document", {
      params,
      success: SkillDocument,
      error: SkillNotFound,
    }),
    HttpApiEndpoint.put("saveSkillDocument", "/skills/:id/document", {
      params,
      payload: SaveSkillDocumentRequest,
      success: ManagedSkill,
      error: [...editingErrors, DocumentInvalid],
    }),
    HttpApiEndpoint.patch("updateManagedSkill", "/skills/:id", {
      params,
      payload: ManagedSkillPatch,
      success: ManagedSkill,
      error: [...editingErrors, InvalidSkillInput],
    }),
    HttpApiEndpoint.put("setMySkillChoice", "/skills/:id/my-choice", {
      params,
      payload: Schema.Struct({ on: Schema.Boolean }),
      success: ManagedSkill,
      error: [SkillNotFound, SkillReadOnly, InvalidSkillInput],
    }),
    HttpApiEndpoint.delete("deleteManagedSkill", "/skills/:id", { params, error: managingErrors }),
    HttpApiEndpoint.post("createManagedSkill", "/skills", {
      payload: NewManagedSkillRequest,
      success: ManagedSkill,
      error: [...addingErrors, InvalidSkillInput],
    }),
    HttpApiEndpoint.post("duplicateSkill", "/skills/:id/duplicate", {
      params,
      success: ManagedSkill,
      error: [...addingErrors, SkillNotDuplicable, InvalidSkillInput],
    }),
    HttpApiEndpoint.post("uploadSkill", "/skills/upload", {
      payload: SkillUploadRequest,
      success: SkillUploadResult,
      error: [...addingErrors, ImportInvalid, ImportTooLarge],
    }),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
