import { useCallback, useState } from "react"
import type { DocumentUploadResult } from "#web/api/uploads/document-upload.ts"
import {
  INVALID_FILE_TYPE_MESSAGE,
  UPLOAD_FAILED_MESSAGE,
  uploadMimeTypeOf,
  validateUploadFile,
} from "#web/api/uploads/file-checks.ts"
import { uploadFile } from "#web/api/uploads/upload-file.ts"

interface UploadState {
  readonly status: "idle" | "validating" | "uploading" | "success" | "error"
  readonly result: DocumentUploadResult | null
  readonly error: string | null
}

export type UploadOutcome =
  | { readonly ok: true; readonly record: DocumentUploadResult }
  | { readonly ok: false; readonly error: string }

const IDLE: UploadState = { status: "idle", result: null, error: null }

/** Checks and uploads one document; images aren't accepted. `upload` never rejects. */
export const useDocumentUpload = () => {
  const [state, setState] = useState(IDLE)

  const upload = useCallback(async (file: File, workspaceId?: string): Promise<UploadOutcome> => {
    const fail = (error: string): UploadOutcome => {
      setState({ ...IDLE, status: "error", error })
      return { ok: false, error }
    }
    setState({ ...IDLE, status: "validating" })
    const refusal = validateUploadFile(file, false)
    if (refusal) return fail(refusal)

    setState({ ...IDLE, status: "uploading" })
    const mimeType = uploadMimeTypeOf(file, false)
    if (!mimeType) return fail(INVALID_FILE_TYPE_MESSAGE)
    try {
      const record = await uploadFile(file, mimeType, workspaceId)
      setState({ ...IDLE, status: "success", result: record })
      return { ok: true, record }
    } catch (error) {
      console.error(`Failed to upload "${file.name}"`, error)
      return fail(UPLOAD_FAILED_MESSAGE)
    }
  }, [])

  return { ...state, upload, reset: useCallback(() => setState(IDLE), []) }
}
