import { ContentRecordId } from "#contract/common/identifiers.ts"
import type { ContextItemInput } from "#web/api/context/context-item.ts"
import { useWrite } from "#web/api/hooks/use-write.ts"
import { useContextFailureToast } from "./use-context-failure-toast.ts"
import { useDocumentUpload } from "./use-document-upload.ts"

export type AddContext = (scopeId: string, item: ContextItemInput) => Promise<unknown>

/** Uploads and adds the chosen files one after another. A file that fails is reported, and doesn't stop the others. */
export const useUploadToContext = (scopeId: string | null, addContext: AddContext, refetch: () => void) => {
  const { upload } = useDocumentUpload()
  const { report } = useContextFailureToast(refetch)

  const addFile = async (id: string, file: File): Promise<void> => {
    const outcome = await upload(file)
    if (!outcome.ok) return report(`Couldn't add "${file.name}"`, outcome.error)
    const { contentRecordId, originalFilename: filename } = outcome.record
    try {
      await addContext(id, {
        contentRecordId: ContentRecordId.make(contentRecordId),
        origin: { kind: "uploaded" },
        filename,
      })
    } catch (error) {
      console.error(`Failed to add "${file.name}" to context`, error)
      report(`Couldn't add "${file.name}" to context`)
    }
  }

  const { isPending, run } = useWrite(
    async (files: ReadonlyArray<File>) => {
      if (scopeId === null) return
      for (const file of files) await addFile(scopeId, file)
    },
    { onSuccess: refetch },
  )
  return { uploadFiles: (files: ReadonlyArray<File>): void => void run(files), isUploading: isPending }
}
