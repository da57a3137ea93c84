import { readdirSync, readFileSync } from "node:fs"
import { join } from "node:path"
import { Effect, Option } from "effect"
import { HttpRouter, HttpServerResponse, Mime } from "effect/http"

/** The files that the process has read so far, for all its backends: browser tests start hundreds of them. */
const contents = new Map<string, Buffer>()

const read = (path: string): Buffer => {
  const known = contents.get(path) ?? readFileSync(path)
  contents.set(path, known)
  return known
}

/** The web app's assets. Their names contain a hash of their content, so browsers never ask for one again. */
export const webAssets = (webAppFolder: string) => {
  const folder = join(webAppFolder, "assets")
  return HttpRouter.add(
    "GET",
    "/assets/:name",
    Effect.map(HttpRouter.params, ({ name = "" }) =>
      // Listed for each request, because `npm run dev` builds the web app while the backend runs.
      readdirSync(folder).includes(name)
        ? HttpServerResponse.uint8Array(read(join(folder, name)), {
            contentType: Option.getOrElse(Mime.getType(name), () => "application/octet-stream"),
            headers: { "cache-control": "public, max-age=31536000, immutable" },
          })
        : HttpServerResponse.empty({ status: 404 }),
    ),
  )
}
