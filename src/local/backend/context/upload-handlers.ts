/*
 * Serves uploading, listing and deleting documents for the signed-in user. An upload is checked
 * and its text extracted before a record is added to the store, so a refused file leaves nothing
 * behind. Listing and deleting work on the caller's own uploads, and only the answer to an upload
 * carries text.
 */
import { Effect } from "effect"
import type { UserId } from "#contract/common/identifiers.ts"
import { CurrentUser } from "#web/api/common/authorization.ts"
import { MAX_ATTACHMENT_TEXT_LENGTH } from "#web/api/threads/message-input.ts"
import { DocumentUploadGroup } from "#web/api/uploads/document-upload-group.ts"
import type { DocumentUploadRequest, UploadedDocument } from "#web/api/uploads/document-upload.ts"
import { EMPTY_FILE_MESSAGE, FILE_TOO_LARGE_MESSAGE, MAX_UPLOAD_BYTES } from "#web/api/uploads/file-types.ts"
import { BadRequestError, NotFoundError } from "#web/api/uploads/upload-errors.ts"
import { callersOwn, findOwn } from "../ownership.ts"
import { searchPage } from "../pages.ts"
import { serve } from "../serving.ts"
import type { World } from "../world.ts"
import type { Upload } from "./upload-store.ts"
import { extractText } from "./upload-text.ts"

const uploadDocument = Effect.fnUntraced(function* (
  world: World,
  ownerId: UserId,
  { file, filename, mimeType, workspaceId }: DocumentUploadRequest,
) {
  const byteSize = file.byteLength
  // Both size checks come before the extraction, so a file over the limit is never parsed. A file
  // of exactly `MAX_UPLOAD_BYTES` passes.
  if (byteSize === 0) return yield* new BadRequestError({ message: EMPTY_FILE_MESSAGE })
  if (byteSize > MAX_UPLOAD_BYTES) return yield* new BadRequestError({ message: FILE_TOO_LARGE_MESSAGE })
  // Somebody else's workspace gets the same answer as one that doesn't exist, so the message
  // doesn't reveal which it was.
  if (workspaceId !== undefined && !world.workspaces.all.some((it) => it.id === workspaceId && it.ownerId === ownerId))
    return yield* new BadRequestError({ message: "There is no such workspace." })
  const text = yield* extractText(file, mimeType)
  // The store spreads these fields over its defaults, so an undefined `workspaceId` would replace
  // the default null. `byteSize` is the file's size, where the default would be that of the text.
  return world.context.uploads.add({ ownerId, workspaceId: workspaceId ?? null, filename, mimeType, byteSize, text })
})

export const uploadHandlers = serve(DocumentUploadGroup, ({ world }) => {
  const { uploads } = world.context
  const toWire = ({ byteSize, filename, id, ownerId, uploadedAt }: Upload): UploadedDocument => ({
    contentRecordId: id,
    organizationId: world.people.byId.get(ownerId)!.organizationId,
    userId: ownerId,
    originalFilename: filename,
    byteSize,
    uploadedAt,
  })

  return {
    uploadDocument: Effect.fnUntraced(function* ({ payload }) {
      const upload = yield* uploadDocument(world, (yield* CurrentUser).id, payload)
      // The client sends this text back with a message, which is refused if it is any longer.
      return { ...toWire(upload), extractedText: upload.text.slice(0, MAX_ATTACHMENT_TEXT_LENGTH) }
    }),
    listDocuments: ({ query }) =>
      Effect.map(callersOwn(uploads.all), (own) => {
        // Without a workspace in the query all own uploads stay, including those that belong to
        // none.
        const wanted = own.filter(({ workspaceId }) => !query.workspaceId || workspaceId === query.workspaceId)
        // The store appends, so reversing hands over the newest first.
        return searchPage(wanted.toReversed().map(toWire), query, ({ originalFilename }) => originalFilename)
      }),
    // Context items that refer to the upload stay in their store, and `contextOf` skips them from
    // then on.
    deleteDocument: ({ params }) =>
      Effect.map(
        findOwn(uploads.all, params.contentRecordId, new NotFoundError({ message: "There is no such document." })),
        uploads.remove,
      ),
  }
})
