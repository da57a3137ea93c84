import { ContentRecordId } from "#contract/common/identifiers.ts"
import { type ToastRequest, useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import type { ContextItemInput } from "#web/api/context/context-item.ts"
import { useWrite } from "#web/api/hooks/use-write.ts"
import { TRY_AGAIN } from "./use-context-failure-toast.ts"
import { useDocumentUpload } from "./use-document-upload.ts"

export type AddContext = (scopeId: string, item: ContextItemInput) => Promise<unknown>

interface Failure {
  readonly title: string
  readonly filename: string
  readonly reason: string
}

/** A toast takes the place of the last one, so each names all files that have failed so far. */
const failureToast = (failures: ReadonlyArray<Failure>): ToastRequest => {
  if (failures.length === 1) return { variant: "error", title: failures[0]!.title, description: failures[0]!.reason }
  return {
    variant: "error",
    title: `Couldn't add ${failures.length} files`,
    description: failures.map(({ filename, reason }, index) => (
      // oxlint-disable-next-line react/no-array-index-key -- The list only grows, and two files can have one name.
      <span key={index} className="block">
        {`"${filename}": ${reason}`}
      </span>
    )),
  }
}

/** Uploads and adds the chosen files one after another. A file that fails is reported, and doesn't stop the others. */
export const useUploadToContext = (scopeId: string | null, addContext: AddContext, refetch: () => void) => {
  const { upload } = useDocumentUpload()
  const { showToast } = useGlobalToast()

  const addFile = async (id: string, file: File): Promise<Failure | null> => {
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
      const failures: Array<Failure> = []
      for (const file of files) {
        const failure = await addFile(scopeId, file)
        if (!failure) continue
        failures.push(failure)
        showToast(failureToast(failures))
      }
    },
    { onSuccess: refetch },
  )
  return { uploadFiles: (files: ReadonlyArray<File>): void => void run(files), isUploading: isPending }
}
