import { Effect } from "effect"
import { expect, test } from "vitest"
import { serve } from "#local/backend/serving.ts"
import { ApiClient } from "../client/api-client.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { accepts } from "../common/decoding.fixture.ts"
import { DocumentUploadGroup } from "./document-upload-group.ts"
import { DocumentUploadRequest } from "./document-upload.ts"
import { unsupportedFileTypeMessage, uploadAcceptList } from "./file-types.ts"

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

test("a file travels as a list of numbers and arrives as bytes", async () => {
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
