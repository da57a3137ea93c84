/*
 * Tests uploading, listing and deleting through the client API, with small files built in memory.
 * The builders make just enough of a PDF or .docx for the readers to find one line of text. The
 * tests then cover the extracted text, the refusals and the limits between two users.
 */
import { strToU8, zipSync } from "fflate"
import { expect, test } from "vitest"
import type { UploadMimeType } from "#web/api/uploads/document-upload.ts"
import { connectWeb, refusalOf, run } from "../web-client.fixture.ts"
import { IDRIS, MARA } from "../world.ts"

const DOCX = "application/vnd.openxmlformats-officedocument.wordprocessingml.document"

/**
 * `Length` counts the content stream: 23 characters before the text, 7 after it and a line break
 * make 31. A text of 22 characters gives 53. The text has to be ASCII, without unbalanced
 * parentheses.
 */
const pdfOf = (text: string) =>
  strToU8(`%PDF-1.4
1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj
2 0 obj <</Type/Pages/Kids[3 0 R]/Count 1>> endobj
3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 600 200]/Contents 4 0 R
/Resources<</Font<</F <</Type/Font/Subtype/Type1/BaseFont/Helvetica>> >> >> >> endobj
4 0 obj <</Length ${text.length + 31}>> stream
BT /F 12 Tf 20 100 Td (${text}) Tj ET
endstream endobj
trailer <</Root 1 0 R>>`)

/**
 * The text goes into the XML unescaped, so it must not contain `<` or `&`.
 */
const docxOf = (text: string) =>
  zipSync({
    "word/document.xml": strToU8(
      `<w:document xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"><w:body><w:p><w:r><w:t>${text}</w:t></w:r></w:p></w:body></w:document>`,
    ),
  })

const request = (file: Uint8Array, mimeType: UploadMimeType = "text/plain") => ({
  payload: { file, filename: "terms", mimeType },
})

test("an upload answers the text that the file holds, at most as much as a message may carry", async () => {
  const { api } = await connectWeb()
  // The text rows cover a UTF-8 and a UTF-16 byte order mark, the fallback for bytes that aren't
  // UTF-8, and a text one character over the limit. The last row declares the old Word type for a
  // .docx, which is read because of its zip mark.
  const cases: ReadonlyArray<[UploadMimeType, Uint8Array, string]> = [
    ["text/markdown", strToU8("\uFEFF# Café\n"), "# Café"],
    ["text/plain", Buffer.from("\uFEFFCafé", "utf16le"), "Café"],
    ["text/plain", Buffer.from("Café", "latin1"), "Café"],
    ["text/plain", strToU8("a".repeat(200_001)), "a".repeat(200_000)],
    ["application/pdf", pdfOf("The pilot ends in May."), "The pilot ends in May."],
    [DOCX, docxOf("Forty seats."), "Forty seats."],
    ["application/msword", docxOf("Forty seats."), "Forty seats."],
  ]
  for (const [mimeType, file, extractedText] of cases) {
    const answer = await run(api.documentUpload.uploadDocument(request(file, mimeType)))
    // `byteSize` is that of the file and not of the text: the UTF-16 row has 10 bytes, though its
    // text would take 5 in UTF-8.
    expect(answer).toMatchObject({ extractedText, byteSize: file.length, userId: MARA.id })
  }
})

test("a file without readable text is refused, and not kept", async () => {
  const { api, world } = await connectWeb()
  // Compared with the count beforehand, because the store need not start out empty.
  const before = world.context.uploads.all.length
  // The rows fail at different steps: the size check, the check for blank text (also for a PDF
  // that is readable but empty), the PDF and Word readers, and the missing zip mark of an old Word
  // file.
  for (const refused of [
    request(new Uint8Array()),
    request(strToU8(" \n")),
    request(pdfOf(""), "application/pdf"),
    request(strToU8("no PDF"), "application/pdf"),
    request(strToU8("no archive"), DOCX),
    request(new Uint8Array([0xd0, 0xcf, 0x11, 0xe0]), "application/msword"),
  ]) {
    expect(await refusalOf(api.documentUpload.uploadDocument(refused))).toBe("BadRequestError")
  }
  expect(world.context.uploads.all).toHaveLength(before)
})

test("documents are listed and deleted by their owner alone, and go only into the owner's workspaces", async () => {
  const { api, clientOf, world } = await connectWeb()
  const idris = clientOf(IDRIS.id).documentUpload
  const workspaceId = world.workspaces.all.find(({ ownerId }) => ownerId === MARA.id)!.id
  const intoWorkspace = { payload: { ...request(strToU8("Terms")).payload, workspaceId } }
  // The workspace exists but belongs to the other user, which is enough for a refusal.
  expect(await refusalOf(idris.uploadDocument(intoWorkspace))).toBe("BadRequestError")

  const { contentRecordId } = await run(api.documentUpload.uploadDocument(intoWorkspace))
  const listedBy = async (client: typeof idris) => {
    const { items } = await run(client.listDocuments({ query: { workspaceId, page: 1, pageSize: 20 } }))
    return items.map((item) => item.contentRecordId)
  }
  // Listing by somebody else's workspace isn't refused. It is just empty, because only the
  // caller's own uploads are searched.
  expect(await listedBy(idris)).toEqual([])
  expect(await refusalOf(idris.deleteDocument({ params: { contentRecordId } }))).toBe("NotFoundError")
  expect(await listedBy(api.documentUpload)).toContain(contentRecordId)
  await run(api.documentUpload.deleteDocument({ params: { contentRecordId } }))
  expect(await listedBy(api.documentUpload)).not.toContain(contentRecordId)
})
