import { Effect } from "effect"
import { RECORDING_SESSION_NOT_FOUND_TAG } from "#contract/backend/backend-errors.ts"
import type { MeetingCallPreference } from "#contract/meetings/call-preference.ts"
import type {
  DesktopSettingsResponse,
  PerMeetingOverrideResponse,
  ResolvedDesktopCallResponse,
} from "../../shell/backend/api-answers.ts"
import type { ConsentEventPost, PracticeSessionInput, TranscriptPost } from "../../shell/backend/api-bodies.ts"
import { ApiClientError } from "../../shell/backend/api-client-error.ts"
import type { ApiClient } from "../../shell/backend/api-client.ts"
import { DEFAULT_REQUEST_TIMEOUT_MS } from "../../shell/backend/api-transport.ts"
import { RecordOwner } from "../../shell/backend/record-owner.ts"

export const refused = (status: number | null, errorTag: string | null = null): ApiClientError =>
  new ApiClientError({ message: `answered ${status}`, status, errorTag })

export const SESSION_NOT_FOUND = refused(404, RECORDING_SESSION_NOT_FOUND_TAG)

type Operation = Exclude<keyof ApiClient, "hasToken">
type Answers = {
  readonly [Name in Operation]?: (
    ...input: Parameters<ApiClient[Name]>
  ) => Effect.Success<ReturnType<ApiClient[Name]>> | ApiClientError
}

export interface FakeSession {
  readonly userId: string
  /** The recording for which it was created. */
  readonly captureId?: string | null | undefined
  status: "active" | "ended"
  readonly transcript: Array<TranscriptPost>
}

/** An in-memory backend with the API client's operations. Each can be slowed down or made to fail. */
export const makeFakeBackend = () => {
  const world = {
    userId: "mara" as string | null,
    settings: {
      recordingMode: "notetaker",
      adHocBehavior: "ask_every_time",
      chatInjectionEnabled: false,
      launchAtLogin: false,
      consentCardAckAt: "2026-01-01T00:00:00.000Z",
      onboardingAckAt: null,
      migrationCompletedAt: null,
      firstCloseTooltipShown: true,
    } as { -readonly [Key in keyof DesktopSettingsResponse]: DesktopSettingsResponse[Key] },
    resolution: {
      _tag: "matched",
      calendarEventId: "event-a",
      perMeetingOverride: null,
    } as ResolvedDesktopCallResponse,
    /** By the call's link, or its title if it has none, in place of `resolution`. */
    resolutions: {} as Record<string, ResolvedDesktopCallResponse>,
    overrides: [] as Array<PerMeetingOverrideResponse>,
    preferences: [] as Array<MeetingCallPreference>,
  }
  const sessions = new Map<string, FakeSession>()
  /** `userId` is the user whose token the request carried. */
  const requests: Array<{ readonly name: string; readonly input: ReadonlyArray<unknown>; readonly userId: string }> = []
  /** The consent events that were accepted, each with the user whose token it carried. */
  const consentAudit: Array<ConsentEventPost & { readonly userId: string }> = []
  const faults = new Map<string, { readonly error: ApiClientError; times: number }>()
  const delays = new Map<string, number>()
  let recordings = 0
  let launch = 0
  /** The user whose request is being answered. */
  let sender = ""

  const createSession = ({ recallSdkUploadId, threadId }: PracticeSessionInput) => {
    const sessionId = `session-${sessions.size + 1}`
    sessions.set(sessionId, { userId: sender, captureId: recallSdkUploadId, status: "active", transcript: [] })
    return { sessionId, threadId: threadId ?? `thread-${sessions.size}` }
  }
  const whileActive = (id: string, change: (session: FakeSession) => unknown = () => {}) => {
    const session = sessions.get(id)
    if (session?.status !== "active") return SESSION_NOT_FOUND
    change(session)
    return {}
  }

  const answers: Answers = {
    getDesktopSettings: () => world.settings,
    listPerMeetingOverrides: () => world.overrides,
    getMeetingCallPreferences: () => world.preferences,
    resolveDesktopCall: ({ meetingLink, recallTitle }) =>
      world.resolutions[meetingLink ?? ""] ?? world.resolutions[recallTitle ?? ""] ?? world.resolution,
    mintSdkUploadToken: () => ({ uploadToken: "token", recordingId: `recording-${++recordings}` }),
    createDesktopSession: createSession,
    createDesktopPracticeSession: createSession,
    logConsentEvent: (event) => {
      consentAudit.push({ ...event, userId: sender })
      return {}
    },
    getDesktopSession: (id) => sessions.get(id) ?? SESSION_NOT_FOUND,
    endDesktopSession: (id) => whileActive(id, (session) => (session.status = "ended")),
    resumeDesktopSession: (id) => whileActive(id),
    postTranscript: (id, chunk) => whileActive(id, ({ transcript }) => transcript.push(chunk)),
  }

  const operation =
    (name: Operation) =>
    (...input: ReadonlyArray<unknown>) =>
      Effect.gen(function* () {
        const { userId } = world
        if (userId === null || userId !== ((yield* RecordOwner) ?? userId)) return yield* refused(null)
        requests.push({ name, input, userId })
        const sentIn = launch
        const delay = delays.get(name) ?? 0
        if (delay > 0) yield* Effect.sleep(Math.min(delay, DEFAULT_REQUEST_TIMEOUT_MS))
        if (sentIn !== launch) return yield* Effect.never
        if (delay > DEFAULT_REQUEST_TIMEOUT_MS) return yield* refused(null)
        const fault = faults.get(name)
        if (fault && fault.times-- > 0) return yield* fault.error
        sender = userId
        const answer: unknown = answers[name] ? Reflect.apply(answers[name], null, input) : {}
        return answer instanceof ApiClientError ? yield* answer : answer
      })

  return {
    api: new Proxy({} as ApiClient, {
      get: (_, name: keyof ApiClient) => (name === "hasToken" ? () => world.userId !== null : operation(name)),
    }),
    world,
    sessions,
    requests,
    consentAudit,
    /** The arguments of every request of this operation, whether it succeeded or not. */
    sent: <Name extends Operation>(name: Name) =>
      requests.filter((request) => request.name === name).map(({ input }) => input as Parameters<ApiClient[Name]>),
    fail: (name: Operation, error: ApiClientError, times = Infinity): void => void faults.set(name, { error, times }),
    /** The app's process has ended. The requests that it was sending never arrive. */
    noteExit: (): void => void launch++,
    /** Beyond the API client's time limit, the request fails without a response. */
    slow: (name: Operation, ms: number): void => void delays.set(name, ms),
    heal: (): void => {
      faults.clear()
      delays.clear()
    },
  }
}
export type FakeBackend = ReturnType<typeof makeFakeBackend>
