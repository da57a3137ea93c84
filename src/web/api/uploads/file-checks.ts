import {
  EMPTY_FILE_MESSAGE,
  FILE_TOO_LARGE_MESSAGE,
  MAX_UPLOAD_BYTES,
  supportedFileTypes,
  unsupportedFileTypeMessage,
} from "./file-types.ts"

export const INVALID_FILE_TYPE_MESSAGE = "Invalid file type."
export const UPLOAD_FAILED_MESSAGE = "Upload failed. Please try again."

type Described = Pick<File, "name" | "size" | "type">

/** The file extension in lower case, with its dot; empty for a name without one. */
export const extensionOf = (filename: string): string => /\.[^.]*$/.exec(filename)?.[0].toLowerCase() ?? ""

/**
 * Returns why the file is refused, or null. A file can pass by its extension alone: `uploadMimeTypeOf` is the second
 * check.
 */
export const validateUploadFile = ({ name, size, type }: Described, withImages: boolean): string | null => {
  if (size === 0) return EMPTY_FILE_MESSAGE
  if (size > MAX_UPLOAD_BYTES) return FILE_TOO_LARGE_MESSAGE
  const isKnown = supportedFileTypes(withImages).some(
    ({ extensions, mimeType }) => mimeType === type || extensions.some((known) => known === extensionOf(name)),
  )
  return isKnown ? null : unsupportedFileTypeMessage(withImages)
}

/**
 * Null if the backend doesn't accept the type that the browser reports. The message is `INVALID_FILE_TYPE_MESSAGE`
 * then.
 */
export const uploadMimeTypeOf = ({ type }: Described, withImages: boolean) =>
  supportedFileTypes(withImages).find(({ mimeType }) => mimeType === type)?.mimeType ?? null
