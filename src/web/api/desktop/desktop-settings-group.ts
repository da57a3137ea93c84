/*
 * Declares the endpoints for desktop settings, per-meeting overrides, migration and activation as
 * one list, and builds a group from it. `DesktopShellGroup` spreads the same list, so an endpoint
 * added or changed here changes both groups. Both go by the name "desktopShell", which keeps the
 * shared endpoints under one group name for either client.
 */
import { Schema } from "effect"
import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import {
  DesktopSettingsNotFound,
  InvalidDesktopSettings,
  MigrationError,
  NotetakerInvariantError,
  OverrideTargetIsSeries,
} from "#contract/backend/backend-errors.ts"
import { OverrideScope } from "#contract/capture/recording-mode.ts"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { DesktopSettingsUpdates } from "#contract/shell/desktop-settings.ts"
import { OkResponse } from "../common/answers.ts"
import { Authorization } from "../common/authorization.ts"
import { DesktopActivation, DesktopSettings } from "./desktop-settings-wire.ts"
import { OverrideKey, PerMeetingOverrideInput, PerMeetingOverrideResponse } from "./per-meeting-override.ts"

/**
 * Reads, updates and the onboarding acknowledgement all answer with the full settings, so a client
 * can replace its copy after each.
 */
const settings = { success: DesktopSettings }

/**
 * `as const` keeps a tuple, so the position and type of each endpoint survive the spread into a
 * group. Setting an override sends it whole in the body, while clearing one names its key in the
 * path and can add a scope in the query.
 */
export const DESKTOP_SETTINGS_ENDPOINTS = [
  HttpApiEndpoint.get("getDesktopSettings", "/desktop/settings", settings),
  HttpApiEndpoint.put("updateDesktopSettings", "/desktop/settings", {
    ...settings,
    payload: DesktopSettingsUpdates,
    error: [DesktopSettingsNotFound, InvalidDesktopSettings, NotetakerInvariantError],
  }),
  HttpApiEndpoint.post("recordOnboardingAck", "/desktop/settings/onboarding-ack", settings),
  HttpApiEndpoint.get("listPerMeetingOverrides", "/desktop/per-meeting-overrides", {
    success: Schema.Array(PerMeetingOverrideResponse),
  }),
  HttpApiEndpoint.put("setPerMeetingOverride", "/desktop/per-meeting-overrides", {
    payload: PerMeetingOverrideInput,
    success: PerMeetingOverrideResponse,
    error: OverrideTargetIsSeries,
  }),
  HttpApiEndpoint.delete("clearPerMeetingOverride", "/desktop/per-meeting-overrides/:overrideKey", {
    params: { overrideKey: OverrideKey },
    query: { scope: Schema.optional(OverrideScope) },
    success: OkResponse,
  }),
  HttpApiEndpoint.post("applyMigration", "/desktop/migration/apply", { success: OkResponse, error: MigrationError }),
  HttpApiEndpoint.get("getActivation", "/desktop/activation", { success: DesktopActivation }),
] as const

/**
 * The part of `DesktopShellGroup` that the web app calls. The schemas of a call's recording, which the main process
 * sends with a client of its own, would add to every first screen.
 */
export class DesktopSettingsGroup extends HttpApiGroup.make("desktopShell")
  .add(...DESKTOP_SETTINGS_ENDPOINTS)
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
