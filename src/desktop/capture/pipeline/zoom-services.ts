import type { Platform } from "#contract/capture/permissions.ts"
import { logWarning } from "../../common/log-lines.ts"
import type { RunFork } from "../../common/run-fork.ts"
import { type ChatInjectionAddonLoad, loadNativeChatInjectionAddon } from "../native/chat-injection-addon.ts"
import {
  loadNativeZoomMeetingIdentityAddon,
  type ZoomMeetingIdentityAddonLoad,
} from "../native/zoom-meeting-identity-addon.ts"
import type { PermissionService } from "../permissions/permission-service.ts"
import { makeChatInjectionBindings } from "../zoom/chat-injection-bindings.ts"
import { makeChatInjector } from "../zoom/chat-injector.ts"
import { makeMeetingIdentityResolver } from "../zoom/meeting-identity-resolver.ts"
import type { UnreadFailures } from "../zoom/zoom-identity-read.ts"
import {
  makeInertZoomMeetingIdentityBindings,
  makeZoomMeetingIdentityBindings,
} from "../zoom/zoom-meeting-identity-bindings.ts"
import { supportsChatInjection } from "../zoom/zoom-target.ts"

export interface ZoomServicesDeps {
  readonly platform: Platform
  readonly permissions: Pick<PermissionService, "isGranted">
  readonly runFork: RunFork
  readonly nativeChatInjection?: ChatInjectionAddonLoad
  readonly nativeZoomMeetingIdentity?: ZoomMeetingIdentityAddonLoad
}

const chatBindings = ({ nativeChatInjection, platform, runFork }: ZoomServicesDeps) => {
  const { addon, isNative, loadError } = nativeChatInjection ?? loadNativeChatInjectionAddon(platform)
  if (!isNative && supportsChatInjection(platform)) {
    const message = "Native chat-injection addon failed to load — Zoom chat injection is a no-op"
    runFork(logWarning(message, loadError === undefined ? {} : { loadError }))
  }
  return makeChatInjectionBindings({ platform, ...addon })
}

const identityBindings = ({ nativeZoomMeetingIdentity, platform, runFork }: ZoomServicesDeps) => {
  const { addon, isSupported, loadError, zoomTarget } =
    nativeZoomMeetingIdentity ?? loadNativeZoomMeetingIdentityAddon(platform)
  if (loadError !== undefined) {
    const message = "Native Zoom meeting identity addon failed to load — Zoom calls are identified without it"
    runFork(logWarning(message, { loadError }))
  } else if (zoomTarget !== undefined && !isSupported) {
    runFork(logWarning("No Zoom meeting identity addon binary was found — Zoom calls are identified without it"))
  }
  return isSupported && zoomTarget !== undefined
    ? makeZoomMeetingIdentityBindings({ addon, zoomTarget })
    : makeInertZoomMeetingIdentityBindings()
}

/** The services that use the Zoom app. Each is disabled without its native module, and calls are still recorded. */
export const makeZoomServices = (deps: ZoomServicesDeps, reportUnread: (failures: UnreadFailures) => void) => ({
  chatInjector: makeChatInjector({ bindings: chatBindings(deps), permissions: deps.permissions }),
  identityResolver: makeMeetingIdentityResolver({ bindings: identityBindings(deps), reportUnread }),
})
