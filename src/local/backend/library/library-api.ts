import type { Served } from "../serving.ts"
import { agendaHandlers } from "./agenda-handlers.ts"
import { artifactHandlers } from "./artifact-handlers.ts"
import { entryHandlers } from "./entry-handlers.ts"
import { shareLinkHandlers } from "./share-link-handlers.ts"
import { sharingHandlers } from "./sharing-handlers.ts"

export const libraryApi: ReadonlyArray<Served> = [
  ...artifactHandlers,
  ...entryHandlers,
  agendaHandlers,
  sharingHandlers,
  ...shareLinkHandlers,
]
