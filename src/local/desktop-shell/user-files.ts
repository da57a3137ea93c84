import { createWriteStream } from "node:fs"
import { mkdtemp } from "node:fs/promises"
import type { IncomingMessage } from "node:http"
import { basename, join } from "node:path"
import { pipeline } from "node:stream/promises"
import { desktop, type Surface, surfaceAt } from "./desktop.ts"
import { setting } from "./setting.ts"

/** Paths of files that `storeUserFile` has stored. */
type Files = ReadonlyArray<string>

export type FileCommand =
  | { readonly do: "drop-files"; readonly files: Files; readonly x: number; readonly y: number }
  | { readonly do: "choose-files"; readonly files: Files; readonly request: FileRequest }

/** A page's request for files. A headless browser has no dialog for it, so the desktop's page opens one. */
export interface FileRequest {
  readonly page: number
  readonly input: number
  readonly multiple: boolean
}

/** Stores a file that was sent by the desktop's page, and returns its path. Its own folder lets it keep its name. */
export const storeUserFile = async (name: string, content: IncomingMessage): Promise<string> => {
  const path = join(await mkdtemp(join(setting.folders.temp, "file-")), basename(name))
  await pipeline(content, createWriteStream(path))
  return path
}

export const interceptFileDialogs = async (
  { id, opened }: Surface["contents"],
  ask: (request: FileRequest) => void,
): Promise<void> => {
  const { page } = await opened
  page.on("Page.fileChooserOpened", ({ backendNodeId, mode }) => {
    if (backendNodeId !== undefined) ask({ page: id, input: backendNodeId, multiple: mode === "selectMultiple" })
  })
  await page.send("Page.setInterceptFileChooserDialog", { enabled: true })
}

export const performFileCommand = async (command: FileCommand): Promise<void> => {
  const files = [...command.files]
  if (command.do === "choose-files") {
    const { input, page: id } = command.request
    const surface = desktop.windows.flatMap(({ surfaces }) => surfaces).find(({ contents }) => contents.id === id)
    const { page } = (await surface?.contents.opened) ?? {}
    return void (await page?.send("DOM.setFileInputFiles", { files, backendNodeId: input }))
  }
  const surface = surfaceAt(command, false)?.surface
  if (!surface) return
  const { page } = await surface.contents.opened
  const at = { x: command.x - surface.bounds.x, y: command.y - surface.bounds.y }
  const data = { items: [], files, dragOperationsMask: 1 }
  for (const type of ["dragEnter", "dragOver", "drop"] as const)
    await page.send("Input.dispatchDragEvent", { type, ...at, data })
}
