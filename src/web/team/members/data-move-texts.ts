import type { MergeRunStatus } from "#web/api/team/membership.ts"
import { errorTagOf } from "#web/base/error-tag.ts"

export const dataMoveStatusText = ({ progress, status }: MergeRunStatus, name: string): string => {
  if (status === "abandoned") {
    return `The move was stopped and won't continue. Some of ${name}'s data may still be outside the team.`
  }
  return {
    content_moving: `Moving ${name}'s data now.`,
    content_moved: `${name}'s data has moved. Finishing up.`,
    stuck: "The move stopped partway. Ask support to pick it back up.",
    finished: `Done. All of ${name}'s data is in the team.`,
  }[progress]
}

/** For the errors that answer the question themselves; null for a failed request. */
export const dataMoveErrorText = (error: unknown, name: string): string | null => {
  switch (errorTagOf(error)) {
    case "AdmissionRunNotFound":
      return `No data move for ${name}. That's normal for anyone added to the team directly, such as its founder.`
    case "InsufficientRole":
      return "Only team admins can see this."
    default:
      return null
  }
}
