import { Effect } from "effect"
import { HttpRouter, HttpServerResponse } from "effect/http"
import { Backend } from "../services.ts"

export const EXPORTED_FILES_PATH = "/connectors/files"

/** The local stand-in for the external app's page of an exported file. */
export const ExportedFilesLive = HttpRouter.use((router) =>
  Effect.flatMap(Backend, ({ world }) =>
    router.add(
      "GET",
      `${EXPORTED_FILES_PATH}/:fileId`,
      Effect.map(HttpRouter.params, ({ fileId = "" }) => {
        const text = world.library.exportedFiles.get(fileId)
        return HttpServerResponse.text(text ?? "There is no such file.", {
          status: text === undefined ? 404 : 200,
          contentType: "text/plain; charset=utf-8",
        })
      }),
    ),
  ),
)
