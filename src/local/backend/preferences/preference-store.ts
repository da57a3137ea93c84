import { Effect } from "effect"
import type { UserId } from "#contract/common/identifiers.ts"
import {
  type AutoJoinPolicy,
  indexMeetingOverrides,
  type PerMeetingOverride,
  resolveMeetingOverride,
} from "#contract/capture/recording-mode.ts"
import type { CalendarMeeting } from "#web/api/calendar/calendar-meeting.ts"
import { CurrentUser } from "#web/api/common/authorization.ts"
import { type DesktopSettings, FIRST_CALL_ACK_AT } from "#web/api/desktop/desktop-settings-wire.ts"

/** How one person wants their calls recorded. */
export interface Preferences {
  settings: DesktopSettings
  overrides: ReadonlyArray<PerMeetingOverride>
  autoJoin: AutoJoinPolicy
  /** The calendar events that a bot is booked for. */
  scheduledBots: Set<string>
  /** Refuses upload tokens and new sessions. */
  recordingDisabled: boolean
}

const FIRST_DAY_SETTINGS: DesktopSettings = {
  recordingMode: null,
  adHocBehavior: "ask_every_time",
  // A run on a developer's own desktop must neither type into a real chat nor add a login item unasked.
  chatInjectionEnabled: false,
  launchAtLogin: false,
  whisperScreenCaptureEnabled: false,
  pillAlwaysVisibleEnabled: false,
  onboardingAckAt: null,
  consentCardAckAt: null,
  migrationCompletedAt: null,
  firstCloseTooltipShown: false,
  firstCallAckAt: FIRST_CALL_ACK_AT,
}

export const overrideOf = ({ overrides }: Preferences, meeting: CalendarMeeting) =>
  resolveMeetingOverride(indexMeetingOverrides(overrides), meeting)

export const makePreferenceStore = () => {
  const byUser = new Map<UserId, Preferences>()
  const preferencesOf = (userId: UserId): Preferences => {
    const preferences = byUser.get(userId) ?? {
      settings: FIRST_DAY_SETTINGS,
      overrides: [],
      autoJoin: "off",
      scheduledBots: new Set(),
      recordingDisabled: false,
    }
    byUser.set(userId, preferences)
    return preferences
  }
  return {
    of: preferencesOf,
    ofCaller: Effect.map(CurrentUser, ({ id }) => preferencesOf(id)),
    changeSettings: (userId: UserId, change: Partial<DesktopSettings>): DesktopSettings => {
      const preferences = preferencesOf(userId)
      preferences.settings = { ...preferences.settings, ...change }
      return preferences.settings
    },
  }
}
