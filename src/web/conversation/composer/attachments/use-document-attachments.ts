import { useCallback, useLayoutEffect, useRef, useState } from "react"
import { useWrite } from "#web/api/hooks/use-write.ts"
import type { UploadMimeType } from "#web/api/uploads/document-upload.ts"
import {
  INVALID_FILE_TYPE_MESSAGE,
  UPLOAD_FAILED_MESSAGE,
  uploadMimeTypeOf,
  validateUploadFile,
} from "#web/api/uploads/file-checks.ts"
import { isImageMimeType, MAX_IMAGES_AT_ONCE } from "#web/api/uploads/file-types.ts"
import { uploadFile } from "#web/api/uploads/upload-file.ts"
import { taggedErrorMessage } from "#web/base/tagged-error-message.ts"
import { type ComposerAttachment, nextAttachmentId } from "./composer-attachment.ts"

export const IMAGE_BATCH_LIMIT_MESSAGE = `You can add up to ${MAX_IMAGES_AT_ONCE} images at a time.`

export const validateAttachment = (file: File): string | null => validateUploadFile(file, true)

const uploadErrorMessage = (error: unknown): string | null =>
  taggedErrorMessage(error, ["BadRequestError", "TooManyRequestsError"])

/** The files of the next message. Each is uploaded as soon as it is added. The functions keep their identity. */
export const useDocumentAttachments = (workspaceId: string | null = null, onUploadComplete?: () => void) => {
  const [attachments, setAttachments] = useState<ReadonlyArray<ComposerAttachment>>([])
  const imagesInBatch = useRef(0)
  const latestOnComplete = useRef(onUploadComplete)
  useLayoutEffect(() => {
    latestOnComplete.current = onUploadComplete
  })
  const { run: upload } = useWrite(
    ({ file, mimeType }: { readonly file: File; readonly mimeType: UploadMimeType }) =>
      uploadFile(file, mimeType, workspaceId),
    { onSuccess: () => latestOnComplete.current?.() },
  )

  const selectFile = useCallback(
    (file: File): void => {
      const id = nextAttachmentId()
      const add = (status: "uploading" | "error", error: string | null) =>
        setAttachments((all) => [
          ...all,
          { id, file, filename: file.name, status, error, contentRecordId: null, extractedText: null },
        ])
      const settle = (outcome: Partial<ComposerAttachment>) =>
        setAttachments((all) => all.map((other) => (other.id === id ? { ...other, ...outcome } : other)))

      const refusal = validateAttachment(file)
      const mimeType = uploadMimeTypeOf(file, true)
      if (refusal || !mimeType) return add("error", refusal ?? INVALID_FILE_TYPE_MESSAGE)

      if (isImageMimeType(mimeType)) {
        // A batch is what one drop or paste adds, in one synchronous run.
        const place = ++imagesInBatch.current
        if (place === 1) queueMicrotask(() => (imagesInBatch.current = 0))
        if (place === MAX_IMAGES_AT_ONCE + 1) add("error", IMAGE_BATCH_LIMIT_MESSAGE)
        if (place > MAX_IMAGES_AT_ONCE) return
      }

      add("uploading", null)
      void upload({ file, mimeType }).then((result) =>
        settle(
          result.ok
            ? {
                status: "ready",
                contentRecordId: result.value.contentRecordId,
                extractedText: result.value.extractedText,
              }
            : { status: "error", error: uploadErrorMessage(result.error) ?? UPLOAD_FAILED_MESSAGE },
        ),
      )
    },
    [upload],
  )

  const removeFile = useCallback((id: string) => setAttachments((all) => all.filter((other) => other.id !== id)), [])
  const clearAll = useCallback(() => setAttachments([]), [])
  const putBack = (files: ReadonlyArray<ComposerAttachment>) => setAttachments((all) => [...files, ...all])

  return {
    attachments,
    selectFile,
    removeFile,
    clearAll,
    putBack,
    isUploading: attachments.some(({ status }) => status === "uploading"),
    allReady: attachments.length > 0 && attachments.every(({ status }) => status === "ready"),
    hasError: attachments.some(({ status }) => status === "error"),
  }
}
