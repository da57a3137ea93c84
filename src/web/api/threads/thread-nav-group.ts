import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { UuidText } from "#contract/common/field-kinds.ts"
import { Authorization } from "../common/authorization.ts"
import { ThreadNotFound } from "./thread-errors.ts"
import { MarkReadRequest, ThreadNav, ThreadNavParams, ThreadReadState } from "./thread-nav.ts"

const params = { id: UuidText }

export class ThreadNavGroup extends HttpApiGroup.make("threadNav")
  .add(
    HttpApiEndpoint.get("getThreadNav", "/threads/nav", { query: ThreadNavParams, success: ThreadNav }),
    HttpApiEndpoint.put("pinThread", "/threads/:id/pin", { params, error: ThreadNotFound }),
    HttpApiEndpoint.delete("unpinThread", "/threads/:id/pin", { params }),
    HttpApiEndpoint.post("markThreadRead", "/threads/:id/read", {
      params,
      payload: MarkReadRequest,
      success: ThreadReadState,
      error: ThreadNotFound,
    }),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
