import { Layer } from "effect"
import { FetchHttpClient, HttpClient } from "effect/http"
import { Atom } from "effect/reactivity"

/** Services that several atoms need are built once for the page. */
export const pageAtoms = Atom.context({ memoMap: Layer.makeMemoMapUnsafe() })

/** The backend takes no tracing headers, and a browser would ask it about each of them first. */
export const PageHttpClient = FetchHttpClient.layer.pipe(
  Layer.provide(Layer.succeed(HttpClient.TracerPropagationEnabled, false)),
)
