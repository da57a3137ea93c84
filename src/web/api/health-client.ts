import { Context, Layer } from "effect"
import { HttpApiClient } from "effect/http-api"
import { API_BASE_URL } from "#web/base/runtime-configuration.ts"
import { HealthGroup } from "./health.ts"
import { PageHttpClient, pageAtoms } from "./page-atoms.ts"

/** A client of this one group: a screen brings only the declarations that it uses. */
export class HealthClient extends Context.Service<HealthClient>()("orvo/api/HealthClient", {
  make: HttpApiClient.fromGroup(HealthGroup, { baseUrl: API_BASE_URL }),
}) {
  static readonly layer = Layer.effect(HealthClient, HealthClient.make).pipe(Layer.provide(PageHttpClient))
}

const client = pageAtoms(HealthClient.layer)

export const serverHealth = client.atom(HealthClient.use((health) => health.healthCheck()))
