import { Schema } from "effect"
import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { UuidText } from "#contract/common/field-kinds.ts"
import { created } from "../common/answers.ts"
import { Authorization } from "../common/authorization.ts"
import { CursorPage, NumberedPage, PageSearchParams } from "../common/pages.ts"
import { RateLimited } from "../common/shared-errors.ts"
import { InvalidToolPolicy, NotConnected, ProviderUnavailable } from "../connectors/connection-errors.ts"
import { envelopedEventStream, sseEnvelope } from "../streams/event-stream.ts"
import { WorkspaceNotFound } from "../workspaces/workspace-errors.ts"
import { ApprovalDecisionRequest, ApprovalDecisionResult } from "./approval-decision.ts"
import { MessageWire } from "./message.ts"
import {
  ApprovalCheckpointNotFound,
  ApprovalDecisionUnsupported,
  EmptyMessageContent,
  MessageContentTooLong,
  MessageNotFound,
  MessageOriginRoleMismatch,
  ThreadNotFound,
} from "./thread-errors.ts"
import { ThreadEventFrame, UserThreadEvent } from "./thread-events.ts"
import {
  AnchorParams,
  CreateMessageRequest,
  CreateThreadRequest,
  MeetingThreadRequest,
  MessageListParams,
  MoveThreadRequest,
  PatchMessageActionsRequest,
  ThreadListParams,
  UpdateThreadRequest,
} from "./thread-requests.ts"
import { AnchoredThread, ConsultedConnectors, MeetingThreadResult, ThreadWire } from "./thread.ts"

const params = { id: UuidText }

export class ThreadsGroup extends HttpApiGroup.make("threads")
  .add(
    HttpApiEndpoint.post("createThread", "/threads", {
      payload: CreateThreadRequest,
      success: created(ThreadWire),
      error: [WorkspaceNotFound, RateLimited],
    }),
    HttpApiEndpoint.post("getOrCreateMeetingThread", "/threads/meeting", {
      payload: MeetingThreadRequest,
      success: MeetingThreadResult,
      error: WorkspaceNotFound,
    }),
    HttpApiEndpoint.get("resolveMeetingThreadsByAnchor", "/threads/by-anchor", {
      query: AnchorParams,
      success: Schema.Array(AnchoredThread),
    }),
    HttpApiEndpoint.get("listThreads", "/threads", { query: ThreadListParams, success: CursorPage(ThreadWire) }),
    HttpApiEndpoint.get("listThreadsPaginated", "/threads/paginated", {
      query: PageSearchParams,
      success: NumberedPage(ThreadWire),
    }),
    HttpApiEndpoint.get("getThread", "/threads/:id", { params, success: ThreadWire, error: ThreadNotFound }),
    HttpApiEndpoint.put("updateThread", "/threads/:id", {
      params,
      payload: UpdateThreadRequest,
      success: ThreadWire,
      error: ThreadNotFound,
    }),
    HttpApiEndpoint.post("createMessage", "/threads/:id/messages", {
      params,
      payload: CreateMessageRequest,
      success: created(MessageWire),
      error: [ThreadNotFound, EmptyMessageContent, MessageContentTooLong, MessageOriginRoleMismatch],
    }),
    HttpApiEndpoint.get("listMessages", "/threads/:id/messages", {
      params,
      query: MessageListParams,
      success: CursorPage(MessageWire),
      error: ThreadNotFound,
    }),
    HttpApiEndpoint.get("listConsultedConnectors", "/threads/:id/consulted-connectors", {
      params,
      success: ConsultedConnectors,
      error: ThreadNotFound,
    }),
    HttpApiEndpoint.patch("patchMessageActions", "/threads/:id/messages/:messageId/actions", {
      params: { ...params, messageId: UuidText },
      payload: PatchMessageActionsRequest,
      success: MessageWire,
      error: [ThreadNotFound, MessageNotFound],
    }),
    HttpApiEndpoint.post("approvalDecision", "/threads/:id/approval-decision", {
      params,
      payload: ApprovalDecisionRequest,
      success: ApprovalDecisionResult,
      error: [
        ThreadNotFound,
        ApprovalCheckpointNotFound,
        ApprovalDecisionUnsupported,
        NotConnected,
        InvalidToolPolicy,
        ProviderUnavailable,
      ],
    }),
    HttpApiEndpoint.get("subscribeThreadEvents", "/threads/:id/events", {
      params,
      success: envelopedEventStream(sseEnvelope("event", ThreadEventFrame)),
      error: ThreadNotFound,
    }),
    HttpApiEndpoint.get("subscribeUserThreadEvents", "/threads/user-events", {
      success: envelopedEventStream(sseEnvelope("event", UserThreadEvent)),
    }),
    HttpApiEndpoint.post("moveThread", "/threads/:id/move", {
      params,
      payload: MoveThreadRequest,
      success: ThreadWire,
      error: [ThreadNotFound, WorkspaceNotFound],
    }),
    HttpApiEndpoint.delete("deleteThread", "/threads/:id", { params, error: ThreadNotFound }),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
