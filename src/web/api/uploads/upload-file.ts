import { Effect } from "effect"
import { HttpClient, HttpClientRequest } from "effect/http"
import { authenticatedHttpClient } from "../client/http-clients.ts"
import { makeTypedClient } from "../client/typed-client.ts"
import { DocumentUploadGroup } from "./document-upload-group.ts"
import type { DocumentUploadResult, UploadMimeType } from "./document-upload.ts"

/** Written out in a few milliseconds. */
const SLICE_BYTES = 500_000
const ZERO = 0x30
const COMMA = 0x2c

/** Writes each byte as decimal digits and a comma, and returns the position after them. */
const writeNumbers = (bytes: Uint8Array, json: Uint8Array, start: number): number => {
  let at = start
  for (let index = 0; index < bytes.length; index++) {
    const byte = bytes[index]!
    if (byte >= 100) json[at++] = ZERO + Math.floor(byte / 100)
    if (byte >= 10) json[at++] = ZERO + (Math.floor(byte / 10) % 10)
    json[at++] = ZERO + (byte % 10)
    json[at++] = COMMA
  }
  return at
}

/**
 * The file travels as a JSON list of numbers, and `JSON.stringify` would block the page for as long as it takes over
 * ten million of them. So the body is written slice by slice, and the page is free while the next slice is read.
 */
const uploadBody = async (file: File, fields: object): Promise<Uint8Array> => {
  const encoder = new TextEncoder()
  const head = encoder.encode(`${JSON.stringify(fields).slice(0, -1)},"file":[`)
  const tail = encoder.encode("]}")
  const json = new Uint8Array(head.length + file.size * 4 + tail.length)
  json.set(head)
  let at = head.length
  for (let start = 0; start < file.size; start += SLICE_BYTES) {
    at = writeNumbers(new Uint8Array(await file.slice(start, start + SLICE_BYTES).arrayBuffer()), json, at)
  }
  if (json[at - 1] === COMMA) at -= 1
  json.set(tail, at)
  return json.subarray(0, at + tail.length)
}

/** Uploads a file that has passed the checks of `file-checks.ts`. Rejects when it can't be read or is refused. */
export const uploadFile = (
  file: File,
  mimeType: UploadMimeType,
  workspaceId?: string | null,
): Promise<DocumentUploadResult> => {
  const fields = { filename: file.name, mimeType, ...(workspaceId ? { workspaceId } : {}) }
  // The typed client keeps the path, the answer and the errors; only its body, with an empty file, is replaced.
  const withBody = HttpClient.mapRequestInputEffect(authenticatedHttpClient, (request) =>
    Effect.map(
      Effect.promise(() => uploadBody(file, fields)),
      (body) => HttpClientRequest.bodyUint8Array(request, body, "application/json"),
    ),
  )
  const send = makeTypedClient(withBody).mutation(DocumentUploadGroup, "uploadDocument")
  return send({ payload: { ...fields, file: new Uint8Array() } })
}
