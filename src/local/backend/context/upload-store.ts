import { randomUUID } from "node:crypto"
import { ContentRecordId, type UserId } from "#contract/common/identifiers.ts"
import type { UploadMimeType } from "#web/api/uploads/document-upload.ts"
import type { StoreDeps } from "../events.ts"
import { removeFrom } from "../ownership.ts"
import { isoTime } from "../time.ts"

export interface Upload {
  readonly id: ContentRecordId
  readonly ownerId: UserId
  readonly workspaceId: string | null
  readonly filename: string
  readonly mimeType: UploadMimeType
  readonly byteSize: number
  readonly uploadedAt: string
  /** The whole extracted text. Nothing reads the file again, so its bytes aren't kept. */
  readonly text: string
}

type NewUpload = Pick<Upload, "ownerId" | "filename" | "mimeType" | "text"> &
  Partial<Pick<Upload, "workspaceId" | "byteSize">>

export const makeUploadStore = ({ now }: StoreDeps) => {
  const all: Array<Upload> = []
  return {
    all,
    /** For a text that is known already, as a seed's is. A file goes through `uploadDocument`. */
    add: (fields: NewUpload): Upload => {
      const upload = {
        id: ContentRecordId.make(randomUUID()),
        workspaceId: null,
        byteSize: Buffer.byteLength(fields.text),
        uploadedAt: isoTime(now()),
        ...fields,
      }
      all.push(upload)
      return upload
    },
    remove: (upload: Upload): void => removeFrom(all, upload),
  }
}
