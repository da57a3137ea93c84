import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { UuidText } from "#contract/common/field-kinds.ts"
import { created } from "../common/answers.ts"
import { Authorization } from "../common/authorization.ts"
import { envelopedEventStream, sseEnvelope } from "../streams/event-stream.ts"
import {
  AgentDispatchFailed,
  RoomCreationFailed,
  SessionNotFound,
  TokenGenerationFailed,
  VoiceUnavailableDuringWhisper,
} from "./voice-errors.ts"
import {
  StartVoiceRequest,
  StartVoiceResponse,
  VoiceControlRequest,
  VoiceEvent,
  VoiceReplyRequest,
  VoiceStatusOk,
} from "./voice.ts"

const room = { params: { roomId: UuidText }, error: SessionNotFound }

export class VoiceGroup extends HttpApiGroup.make("voice")
  .add(
    HttpApiEndpoint.post("startVoice", "/voice/start", {
      payload: StartVoiceRequest,
      success: created(StartVoiceResponse),
      error: [VoiceUnavailableDuringWhisper, RoomCreationFailed, TokenGenerationFailed, AgentDispatchFailed],
    }),
    HttpApiEndpoint.post("endVoice", "/voice/:roomId/end", { ...room, success: VoiceStatusOk }),
    HttpApiEndpoint.post("sendVoiceControl", "/voice/:roomId/control", {
      ...room,
      payload: VoiceControlRequest,
      success: VoiceStatusOk,
    }),
    HttpApiEndpoint.get("subscribeVoiceEvents", "/voice/:roomId/events", {
      ...room,
      success: envelopedEventStream(sseEnvelope("transcript", VoiceEvent)),
    }),
    HttpApiEndpoint.post("generateVoiceReply", "/voice/:roomId/generate", {
      ...room,
      payload: VoiceReplyRequest,
      success: VoiceStatusOk,
    }),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
