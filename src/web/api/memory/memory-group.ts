/*
 * Declares the endpoint that reports the memory provider and its availability. It takes no payload
 * and is behind `Authorization`.
 */
import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { Authorization } from "../common/authorization.ts"
import { MemoryProviderStatus } from "./memory-provider.ts"

export class MemoryGroup extends HttpApiGroup.make("memory")
  .add(HttpApiEndpoint.get("getMemoryProvider", "/memory/provider", { success: MemoryProviderStatus }))
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
