import { RegistryContext, useAtomValue } from "@effect/atom-react"
import { Atom } from "effect/reactivity"
import { use, useCallback, useLayoutEffect, useMemo, useRef, useState } from "react"
import { clipped } from "#contract/common/text.ts"
import { useWrite } from "#web/api/hooks/use-write.ts"
import { MAX_ATTACHMENT_TEXT_LENGTH } from "#web/api/threads/message-input.ts"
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
import { draftFilesAtom, filesToStore, useDraftPlace } from "../kept-draft.ts"
import { type ComposerAttachment, nextAttachmentId } from "./composer-attachment.ts"

export const IMAGE_BATCH_LIMIT_MESSAGE = `You can add up to ${MAX_IMAGES_AT_ONCE} images at a time.`

const UPLOAD_INTERRUPTED_MESSAGE = "The upload was interrupted. Please add the file again."

/** The uploads of this page, which go on when their composer is gone. A reload ends them. */
const runningUploadsAtom = Atom.keepAlive(Atom.make<ReadonlySet<string>>(new Set<string>()))

export const validateAttachment = (file: File): string | null => validateUploadFile(file, true)

const uploadErrorMessage = (error: unknown): string | null =>
  taggedErrorMessage(error, ["BadRequestError", "TooManyRequestsError"])

/**
 * The files of the next message, which are stored with its draft. Each is uploaded as soon as it is added. The functions
 * keep their identity.
 */
export const useDocumentAttachments = (workspaceId: string | null = null, onUploadComplete?: () => void) => {
  const registry = use(RegistryContext)
  const place = useDraftPlace()
  const stored = useAtomValue(draftFilesAtom(place))
  const running = useAtomValue(runningUploadsAtom)
  // An upload that is added later, but not by this page, runs in another window.
  const [found] = useState(() => new Set(stored.map(({ id }) => id)))
  const attachments = useMemo(
    () =>
      stored.map((file) =>
        file.status === "uploading" && found.has(file.id) && !running.has(file.id)
          ? { ...file, status: "error" as const, error: UPLOAD_INTERRUPTED_MESSAGE }
          : file,
      ),
    [stored, running, found],
  )
  const change = useCallback(
    (next: (held: ReadonlyArray<ComposerAttachment>) => ReadonlyArray<ComposerAttachment>) =>
      registry.update(draftFilesAtom(place), (held) => filesToStore(next(held))),
    [registry, place],
  )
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
        change((all) => [
          ...all,
          { id, filename: file.name, status, error, contentRecordId: null, extractedText: null },
        ])
      const settle = (outcome: Partial<ComposerAttachment>) =>
        change((all) => all.map((other) => (other.id === id ? { ...other, ...outcome } : other)))

      const refusal = validateAttachment(file)
      const mimeType = uploadMimeTypeOf(file, true)
      if (refusal || !mimeType) return add("error", refusal ?? INVALID_FILE_TYPE_MESSAGE)

      if (isImageMimeType(mimeType)) {
        // A batch is what one drop or paste adds, in one synchronous run.
        const count = ++imagesInBatch.current
        if (count === 1) queueMicrotask(() => (imagesInBatch.current = 0))
        if (count === MAX_IMAGES_AT_ONCE + 1) add("error", IMAGE_BATCH_LIMIT_MESSAGE)
        if (count > MAX_IMAGES_AT_ONCE) return
      }

      registry.update(runningUploadsAtom, (ids) => new Set(ids).add(id))
      add("uploading", null)
      void upload({ file, mimeType }).then((result) => {
        if (!result.ok && result.isAbandoned) return
        settle(
          result.ok
            ? {
                status: "ready",
                contentRecordId: result.value.contentRecordId,
                extractedText: clipped(result.value.extractedText, MAX_ATTACHMENT_TEXT_LENGTH),
              }
            : { status: "error", error: uploadErrorMessage(result.error) ?? UPLOAD_FAILED_MESSAGE },
        )
        registry.update(runningUploadsAtom, (ids) => new Set([...ids].filter((other) => other !== id)))
      })
    },
    [registry, change, upload],
  )

  const removeFile = useCallback((id: string) => change((all) => all.filter((other) => other.id !== id)), [change])

  return {
    attachments,
    selectFile,
    removeFile,
    isUploading: attachments.some(({ status }) => status === "uploading"),
    allReady: attachments.length > 0 && attachments.every(({ status }) => status === "ready"),
    hasError: attachments.some(({ status }) => status === "error"),
  }
}
