import { Schema } from "effect"
import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { readableItems } from "#contract/common/readable-items.ts"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { Authorization } from "../common/authorization.ts"
import { PathText } from "../common/fields.ts"
import {
  AutomationsNotFound,
  AutomationsRunInProgress,
  AutomationsSubjectNeeded,
  AutomationsUnavailable,
  InvalidAutomation,
  InvalidCardAction,
} from "./automation-errors.ts"
import { AutomationEventType } from "./automation-event-type.ts"
import { AutomationId, RunId } from "./automation-ids.ts"
import {
  AutomationCardAction,
  AutomationChange,
  AutomationCreate,
  RerunRequest,
  RunListQuery,
} from "./automation-requests.ts"
import { AutomationRun, AutomationRunList } from "./automation-run.ts"
import { AutomationTemplate } from "./automation-template.ts"
import { AutomationSummary, AutomationWire, SubjectChoice, ToolsUsed, UpcomingRuns } from "./automation.ts"

const params = { id: AutomationId }
const runParams = { runId: RunId }
const error = [AutomationsNotFound, AutomationsUnavailable] as const

export class AutomationsGroup extends HttpApiGroup.make("automations")
  .add(
    HttpApiEndpoint.get("listTemplates", "/automations/templates", {
      success: readableItems(AutomationTemplate),
      error,
    }),
    HttpApiEndpoint.get("listEventTypes", "/automations/event-types", {
      success: readableItems(AutomationEventType),
      error,
    }),
    HttpApiEndpoint.get("getEventType", "/automations/event-types/:eventType", {
      params: { eventType: PathText },
      success: AutomationEventType,
      error,
    }),
    HttpApiEndpoint.get("listRunsForUser", "/automations/runs", {
      query: RunListQuery,
      success: AutomationRunList,
      error,
    }),
    HttpApiEndpoint.get("getRun", "/automations/runs/:runId", { params: runParams, success: AutomationRun, error }),
    HttpApiEndpoint.post("rerun", "/automations/runs/:runId/rerun", {
      params: runParams,
      payload: RerunRequest,
      success: AutomationRun,
      error: [...error, AutomationsRunInProgress],
    }),
    HttpApiEndpoint.post("markRunOpened", "/automations/runs/:runId/opened", { params: runParams, error }),
    HttpApiEndpoint.post("markRunSeen", "/automations/runs/:runId/seen", {
      params: runParams,
      payload: Schema.Struct({ surface: Schema.Literal("destination") }),
      error,
    }),
    HttpApiEndpoint.post("cardAction", "/automations/card-action", {
      payload: AutomationCardAction,
      success: Schema.NullOr(AutomationWire),
      error: [...error, InvalidCardAction, InvalidAutomation],
    }),
    HttpApiEndpoint.get("listAutomations", "/automations", { success: readableItems(AutomationSummary), error }),
    HttpApiEndpoint.post("createAutomation", "/automations", {
      payload: AutomationCreate,
      success: AutomationWire,
      error: [...error, InvalidAutomation],
    }),
    HttpApiEndpoint.get("getAutomation", "/automations/:id", { params, success: AutomationSummary, error }),
    HttpApiEndpoint.patch("changeAutomation", "/automations/:id", {
      params,
      payload: AutomationChange,
      success: AutomationWire,
      error: [...error, InvalidAutomation],
    }),
    HttpApiEndpoint.post("enableAutomation", "/automations/:id/enable", { params, error }),
    HttpApiEndpoint.post("disableAutomation", "/automations/:id/disable", { params, error }),
    HttpApiEndpoint.delete("removeAutomation", "/automations/:id", { params, error }),
    HttpApiEndpoint.get("listUpcoming", "/automations/:id/upcoming", { params, success: UpcomingRuns, error }),
    HttpApiEndpoint.get("listSubjectChoices", "/automations/:id/subjects", {
      params,
      success: Schema.Array(SubjectChoice),
      error,
    }),
    HttpApiEndpoint.get("listToolsUsed", "/automations/:id/tools-used", { params, success: ToolsUsed, error }),
    HttpApiEndpoint.post("markAutomationOpened", "/automations/:id/opened", { params, error }),
    HttpApiEndpoint.put("pinAutomation", "/automations/:id/pin", { params, error }),
    HttpApiEndpoint.delete("unpinAutomation", "/automations/:id/pin", { params, error }),
    HttpApiEndpoint.post("runNow", "/automations/:id/run", {
      params,
      payload: Schema.Struct({ reference: Schema.optionalKey(Schema.String) }),
      success: AutomationRun,
      error: [...error, AutomationsSubjectNeeded, AutomationsRunInProgress],
    }),
    HttpApiEndpoint.get("listRuns", "/automations/:id/runs", {
      params,
      query: RunListQuery,
      success: AutomationRunList,
      error,
    }),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
