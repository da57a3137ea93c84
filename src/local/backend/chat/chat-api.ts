import type { Served } from "../serving.ts"
import { deliveryHandlers } from "./delivery-handlers.ts"
import { installHandlers } from "./install-handlers.ts"

export const chatApi: ReadonlyArray<Served> = [installHandlers, deliveryHandlers]
