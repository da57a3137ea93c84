import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { UuidText } from "#contract/common/field-kinds.ts"
import { Authorization } from "../common/authorization.ts"
import { DocumentList, DocumentListQuery, DocumentUploadRequest, DocumentUploadResult } from "./document-upload.ts"
import { BadRequestError, InternalServerError, NotFoundError, TooManyRequestsError } from "./upload-errors.ts"

export class DocumentUploadGroup extends HttpApiGroup.make("documentUpload")
  .add(
    HttpApiEndpoint.post("uploadDocument", "/documents/upload", {
      payload: DocumentUploadRequest,
      success: DocumentUploadResult,
      error: [BadRequestError, InternalServerError, TooManyRequestsError],
    }),
    HttpApiEndpoint.get("listDocuments", "/documents", {
      query: DocumentListQuery,
      success: DocumentList,
      error: InternalServerError,
    }),
    HttpApiEndpoint.delete("deleteDocument", "/documents/:contentRecordId", {
      params: { contentRecordId: UuidText },
      error: NotFoundError,
    }),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
