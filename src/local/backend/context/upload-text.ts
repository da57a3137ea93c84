/*
 * Turns the bytes of an uploaded file into trimmed text. The declared MIME type picks the reader,
 * while the bytes decide the encoding of plain text and whether a file declared as old Word is
 * really a zip archive. Expected failures come out as a `BadRequestError`, so callers have one
 * error to handle.
 */
import { Effect } from "effect"
import type { UploadMimeType } from "#web/api/uploads/document-upload.ts"
import { isImageMimeType } from "#web/api/uploads/file-types.ts"
import { BadRequestError } from "#web/api/uploads/upload-errors.ts"

/**
 * A file shorter than the mark gives undefined for the absent bytes, which equals no number, so no
 * length check is needed.
 */
const startsWith = (bytes: Uint8Array, mark: ReadonlyArray<number>) => mark.every((byte, at) => bytes[at] === byte)

/**
 * A .docx file is a zip archive, so a file declared as `application/msword` that starts like this
 * is read as .docx.
 */
const ZIP_MARK = [0x50, 0x4b]

const plainText = (bytes: Uint8Array): string => {
  // The byte order marks are tested first because neither is valid UTF-8: such a file would
  // otherwise fall through to windows-1252 and come out garbled.
  if (startsWith(bytes, [0xff, 0xfe])) return new TextDecoder("utf-16le").decode(bytes)
  if (startsWith(bytes, [0xfe, 0xff])) return new TextDecoder("utf-16be").decode(bytes)
  try {
    // `fatal` makes bad bytes throw, where the default would silently insert replacement
    // characters. "Café" in Latin-1 ends in 0xE9, an unfinished UTF-8 sequence, so it reaches the
    // fallback.
    return new TextDecoder("utf-8", { fatal: true }).decode(bytes)
  } catch {
    // Not UTF-8: older Windows programs save text in this encoding, which has a character for every byte.
    return new TextDecoder("windows-1252").decode(bytes)
  }
}

const pdfText = async (bytes: Uint8Array): Promise<string> => {
  const { extractText, getDocumentProxy } = await import("unpdf")
  // A copy, because the reader detaches the buffer that it is given.
  const document = await getDocumentProxy(bytes.slice(), { verbosity: 0 })
  try {
    return (await extractText(document)).text.join("\n\n")
  } finally {
    // Runs even if the extraction fails, so the reader's resources are released either way.
    await document.loadingTask.destroy()
  }
}

const wordText = async (bytes: Uint8Array): Promise<string> => {
  const { default: mammoth } = await import("mammoth")
  return (await mammoth.extractRawText({ buffer: Buffer.from(bytes) })).value
}

const refuse = (message: string) => Effect.fail(new BadRequestError({ message }))

const readWith = (read: (bytes: Uint8Array) => Promise<string>, bytes: Uint8Array) =>
  Effect.tryPromise({
    try: () => read(bytes),
    // The cause is dropped, so every failure of a reader gives the same message.
    catch: () => new BadRequestError({ message: "The file can't be read. It may be damaged or password-protected." }),
  })

const textOf = (bytes: Uint8Array, mimeType: UploadMimeType): Effect.Effect<string, BadRequestError> => {
  if (mimeType.startsWith("text/")) return Effect.sync(() => plainText(bytes))
  if (mimeType === "application/pdf") return readWith(pdfText, bytes)
  if (isImageMimeType(mimeType))
    return Effect.succeed(`This is an image of ${bytes.length} bytes. The local backend can't see what it shows.`)
  return mimeType === "application/msword" && !startsWith(bytes, ZIP_MARK)
    ? refuse("The local backend can't read the old Word format. Save the file as .docx.")
    : readWith(wordText, bytes)
}

/** Extracts the text of an uploaded file. A file without text, such as a scan, is refused. */
export const extractText = (bytes: Uint8Array, mimeType: UploadMimeType) =>
  Effect.flatMap(textOf(bytes, mimeType), (text) =>
    text.trim() ? Effect.succeed(text.trim()) : refuse("No text was found in this file."),
  )
