import { Effect } from "effect"
import { HttpBody, HttpClient, HttpClientRequest } from "effect/http"
import { authenticatedHttpClient } from "../client/http-clients.ts"
import { makeTypedClient } from "../client/typed-client.ts"
import { DocumentUploadGroup } from "./document-upload-group.ts"
import type { DocumentUploadResult, UploadMimeType } from "./document-upload.ts"

/** A slice of this size is encoded in a few milliseconds. */
const SLICE_BYTES = 500_000
const ZERO = 0x30
const COMMA = 0x2c

/** Each byte as a comma and its decimal digits. */
const asListItems = (bytes: Uint8Array): Uint8Array<ArrayBuffer> => {
  const json = new Uint8Array(bytes.length * 4)
  let at = 0
  for (let index = 0; index < bytes.length; index++) {
    const byte = bytes[index]!
    json[at++] = COMMA
    if (byte >= 100) json[at++] = ZERO + Math.floor(byte / 100)
    if (byte >= 10) json[at++] = ZERO + (Math.floor(byte / 10) % 10)
    json[at++] = ZERO + (byte % 10)
  }
  return json.subarray(0, at)
}

/**
 * The file is sent as a JSON list of numbers: 36 MB for the largest. Encoding that with `JSON.stringify`, or passing it
 * to `fetch` as anything but a blob, blocks the page. So it is encoded slice by slice, and the page stays responsive in
 * between.
 */
const uploadBody = async (file: File, fields: object): Promise<Blob> => {
  const slices: Array<Blob> = []
  for (let start = 0; start < file.size; start += SLICE_BYTES) {
    const items = asListItems(new Uint8Array(await file.slice(start, start + SLICE_BYTES).arrayBuffer()))
    slices.push(new Blob([start === 0 ? items.subarray(1) : items]))
  }
  return new Blob([`${JSON.stringify(fields).slice(0, -1)},"file":[`, ...slices, "]}"], { type: "application/json" })
}

/** Uploads a file that has passed the checks of `file-checks.ts`. Rejects when it can't be read or is refused. */
export const uploadFile = (
  file: File,
  mimeType: UploadMimeType,
  workspaceId?: string | null,
): Promise<DocumentUploadResult> => {
  const fields = { filename: file.name, mimeType, ...(workspaceId ? { workspaceId } : {}) }
  // The typed client handles the path, the response and the errors. It is called with an empty file, and only the
  // request body is replaced.
  const withBody = HttpClient.mapRequestInputEffect(authenticatedHttpClient, (request) =>
    Effect.map(
      Effect.promise(() => uploadBody(file, fields)),
      (body) => HttpClientRequest.setBody(request, HttpBody.raw(body, { contentType: body.type })),
    ),
  )
  const send = makeTypedClient(withBody).mutation(DocumentUploadGroup, "uploadDocument")
  return send({ payload: { ...fields, file: new Uint8Array() } })
}
