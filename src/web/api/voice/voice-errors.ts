import { apiError } from "../common/api-error.ts"

export class VoiceUnavailableDuringWhisper extends apiError<VoiceUnavailableDuringWhisper>()(
  "VoiceUnavailableDuringWhisper",
  409,
) {}

export class RoomCreationFailed extends apiError<RoomCreationFailed>()("RoomCreationFailed", 503) {}

export class TokenGenerationFailed extends apiError<TokenGenerationFailed>()("TokenGenerationFailed", 503) {}

export class AgentDispatchFailed extends apiError<AgentDispatchFailed>()("AgentDispatchFailed", 503) {}

/** The voice room doesn't exist. */
export class SessionNotFound extends apiError<SessionNotFound>()("SessionNotFound", 404) {}

export class RoomClaimMismatch extends apiError<RoomClaimMismatch>()("RoomClaimMismatch", 403) {}

export class VoiceAgentUnauthorized extends apiError<VoiceAgentUnauthorized>()("VoiceAgentUnauthorized", 401) {}
