/*
 * Declares what code that lists documents may ask of a user's connectors; it holds types only and
 * has no runtime behaviour. Each operation takes the user and the organization anew, so the
 * contract sets up no session. Tool names can be discovered first, and a call then describes its
 * tool in full through a ToolTarget.
 */
import type { Effect, Schema } from "effect"
import type { OrganizationId, UserId } from "#contract/common/identifiers.ts"
import type { ProviderStatus } from "../domain/connection-domain.ts"
import type { NotConnected, ProviderUnavailable } from "../../connectors/connection-errors.ts"
import type {
  CapabilityNotGranted,
  InsufficientPermission,
  ToolInvocationFailed,
  ToolNotPermitted,
} from "../../connectors/tool-call-errors.ts"
import type { ToolGroup } from "../../connectors/tool-policy.ts"

export interface ToolTarget {
  readonly provider: string
  readonly toolName: string
  readonly group: ToolGroup
  readonly mutating: boolean
}

export type ToolDiscoveryFailure = NotConnected | ProviderUnavailable

/**
 * A call can also fail in the ways that discovery can, so a handler for invokeTool has to cover
 * both groups.
 */
export type ToolCallFailure =
  | ToolDiscoveryFailure
  | ToolInvocationFailed
  | InsufficientPermission
  | ToolNotPermitted
  | CapabilityNotGranted

/** The operations on a user's connectors that the document listing needs. */
export interface DataSourceConnectionService {
  /**
   * The Effect has no typed failure, so an implementation must settle its expected errors itself;
   * the other two operations pass theirs to the caller.
   */
  readonly getStatus: (
    userId: UserId,
    organizationId: OrganizationId,
  ) => Effect.Effect<ReadonlyArray<Pick<ProviderStatus, "provider" | "connected">>>
  readonly getConnectionTools: (
    userId: UserId,
    organizationId: OrganizationId,
    provider: string,
  ) => Effect.Effect<ReadonlyArray<{ readonly name: string }>, ToolDiscoveryFailure>
  readonly invokeTool: (
    userId: UserId,
    organizationId: OrganizationId,
    target: ToolTarget,
    toolArguments: Schema.JsonObject,
  ) => Effect.Effect<{ readonly content: string }, ToolCallFailure>
}
