import { ContentRecordId } from "#contract/common/identifiers.ts"
import { useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import type { ContextItemInput } from "#web/api/context/context-item.ts"
import { useWrite } from "#web/api/hooks/use-write.ts"
import { TRY_AGAIN } from "./use-context-failure-toast.ts"
import { type UploadFailure, uploadFailureToast } from "./upload-failure-toast.tsx"
import { useDocumentUpload } from "./use-document-upload.ts"

export type AddContext = (scopeId: string, item: ContextItemInput) => Promise<unknown>

/** Uploads and adds the chosen files one after another. A file that fails is reported, and doesn't stop the others. */
export const useUploadToContext = (scopeId: string | null, addContext: AddContext, refetch: () => void) => {
  const { upload } = useDocumentUpload()
  const { showToast } = useGlobalToast()

  const addFile = async (id: string, file: File): Promise<UploadFailure | null> => {
    const outcome = await upload(file)
    if (!outcome.ok) return { title: `Couldn't add "${file.name}"`, filename: file.name, reason: outcome.error }
    const { contentRecordId, originalFilename: filename } = outcome.record
    try {
      await addContext(id, {
        contentRecordId: ContentRecordId.make(contentRecordId),
        origin: { kind: "uploaded" },
        filename,
      })
      return null
    } catch (error) {
      console.error(`Failed to add "${file.name}" to context`, error)
      return { title: `Couldn't add "${file.name}" to context`, filename: file.name, reason: TRY_AGAIN }
    }
  }

  const { isPending, run } = useWrite(
    async (files: ReadonlyArray<File>) => {
      if (scopeId === null) return
      const failures: Array<UploadFailure> = []
      for (const file of files) {
        const failure = await addFile(scopeId, file)
        if (!failure) continue
        failures.push(failure)
        showToast(uploadFailureToast(failures))
      }
    },
    { reread: refetch },
  )
  return { uploadFiles: (files: ReadonlyArray<File>): void => void run(files), isUploading: isPending }
}
