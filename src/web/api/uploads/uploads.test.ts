import { Effect } from "effect"
import { expect, test } from "vitest"
import { serve } from "#local/backend/serving.ts"
import { ApiClient } from "../client/api-client.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { accepts } from "../common/decoding.fixture.ts"
import { DocumentUploadGroup } from "./document-upload-group.ts"
import { DocumentUploadRequest } from "./document-upload.ts"
import { uploadMimeTypeOf, validateUploadFile } from "./file-checks.ts"
import { unsupportedFileTypeMessage, uploadAcceptList } from "./file-types.ts"
import { uploadFile } from "./upload-file.ts"

test("pickers and refusals name the supported types, images only where they are allowed", () => {
  expect(uploadAcceptList(false)).toMatch(
    /^\.txt,\.md,\.markdown,\.vtt,\.doc,\.docx,\.pdf,text\/plain,.*,application\/pdf$/,
  )
  expect(uploadAcceptList(true)).toMatch(/\.pdf,\.png,\.jpg,\.jpeg,\.webp,\.gif,text\/plain,.*,image\/gif$/)
  expect(unsupportedFileTypeMessage(false)).toBe(
    "Only Plain Text, Markdown, WebVTT Subtitle, Word Document, Word Document (OOXML), PDF Document files are supported.",
  )
})

const upload = { filename: "note.txt", mimeType: "text/plain" } as const

test("a file is sent as a list of numbers and arrives as bytes", async () => {
  const stored = { contentRecordId: "1", organizationId: "o", userId: "u", originalFilename: "", uploadedAt: "" }
  const reader = serve(DocumentUploadGroup, () => ({
    uploadDocument: ({ payload: { file } }) =>
      Effect.succeed({ ...stored, byteSize: file.byteLength, extractedText: new TextDecoder().decode(file) }),
  }))
  const { controls } = await connectToLocalBackend({ handlers: [reader] })
  const payload = { ...upload, file: new TextEncoder().encode("hé") }
  const result = await ApiClient.mutation(DocumentUploadGroup, "uploadDocument")({ payload })
  expect(result).toMatchObject({ byteSize: 3, extractedText: "hé" })
  expect(controls.requestsTo(/upload$/)[0]?.body).toContain('"file":[104,195,169]')
})

test.each([[[256]], [[-1]], [[1.5]], [["1"]], ["aGk="]])("%j is no file", (file) => {
  expect(accepts(DocumentUploadRequest, { ...upload, file })).toBe(false)
})

test("a file of several slices, with every byte value, is uploaded exactly", async () => {
  const { controls } = await connectToLocalBackend()
  const bytes = Uint8Array.from({ length: 500_300 }, (_, index) => index % 256)
  const result = await uploadFile(new File([bytes], 'a "b".png'), "image/png")
  expect(result).toMatchObject({ byteSize: bytes.length, originalFilename: 'a "b".png' })
  expect(controls.requestsTo(/upload$/)[0]?.body.endsWith(`"file":[${bytes.join(",")}]}`)).toBe(true)
})

test.each([
  ["a.txt", "text/plain", 0, true, "File is empty. Please upload a non-empty document.", "text/plain"],
  ["a.txt", "text/plain", 10_000_000, true, null, "text/plain"],
  ["a.txt", "text/plain", 10_000_001, true, "File is too large. Maximum size is 10 MB.", "text/plain"],
  ["notes.MD", "", 1, true, null, null],
  ["scan", "application/pdf", 1, true, null, "application/pdf"],
  ["txt", "", 1, true, unsupportedFileTypeMessage(true), null],
  ["a.png", "image/png", 1, true, null, "image/png"],
  ["a.png", "image/png", 1, false, unsupportedFileTypeMessage(false), null],
])("checks of %s (%j, %i bytes, images %s)", (name, type, size, withImages, refusal, mimeType) => {
  expect(validateUploadFile({ name, size, type }, withImages)).toBe(refusal)
  expect(uploadMimeTypeOf({ name, size, type }, withImages)).toBe(mimeType)
})
