/*
 * Lets callers reset their own state while the enable_user_state_reset flag is on. With the flag
 * off, the request fails with ResetForbidden before anything is deleted. Otherwise the counts from
 * resetUserState are the answer.
 */
import { Effect } from "effect"
import { ResetForbidden } from "#web/api/account/state-reset.ts"
import { UserStateResetGroup } from "#web/api/account/user-state-reset-group.ts"
import { CurrentUser } from "#web/api/common/authorization.ts"
import { serve } from "../serving.ts"
import { resetUserState } from "./reset-user-state.ts"

export const resetHandlers = serve(UserStateResetGroup, ({ world }) => ({
  resetState: Effect.fnUntraced(function* () {
    if (!world.isFlagOn("enable_user_state_reset")) {
      return yield* new ResetForbidden({ message: "Resetting isn't enabled for this account." })
    }
    return resetUserState(world, (yield* CurrentUser).id)
  }),
}))
