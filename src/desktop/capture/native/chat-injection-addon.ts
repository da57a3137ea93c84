import { Effect, Schema } from "effect"
import { type NativeModuleLoader, nativeModuleLoader } from "../../platform/native-module-loader.ts"
import { supportsChatInjection } from "../zoom/zoom-target.ts"
import {
  callNative,
  decodedOperation,
  loadNativeModule,
  NATIVE_QUERY_LIMIT,
  type NativeCallError,
  NO_MODULE,
} from "./native-addon.ts"

export const ChatInjectionAddonResult = Schema.Literals([
  "ok",
  "ok-unverified",
  "busy",
  "zoom-not-running",
  "chat-could-not-open",
  "composer-not-ready",
  "timed-out",
  "injection-failed",
  "accessibility-not-trusted",
])
export type ChatInjectionAddonResult = typeof ChatInjectionAddonResult.Type

/** It opens the chat and types, and has a time limit of its own. */
const INJECTION_LIMIT = "1 minute"

export interface ChatInjectionAddon {
  readonly injectChat: (target: string, message: string) => Effect.Effect<ChatInjectionAddonResult, NativeCallError>
  readonly lastDiagnostics?: (() => Effect.Effect<string, NativeCallError>) | undefined
  readonly cancelInjection?: (() => Effect.Effect<unknown, NativeCallError>) | undefined
}

export interface ChatInjectionAddonLoad {
  readonly addon: ChatInjectionAddon
  readonly isNative: boolean
  readonly loadError?: string | undefined
}

export const makeInertChatInjectionAddon = (): ChatInjectionAddon => ({
  injectChat: () => Effect.succeed("zoom-not-running"),
})

/** Loads the native module that types into Zoom's chat, or a substitute that reports that Zoom isn't running. */
export const loadNativeChatInjectionAddon = (
  platform: string = process.platform,
  loader: NativeModuleLoader = nativeModuleLoader,
): ChatInjectionAddonLoad => {
  const { isLoaded, loadError, operation } = supportsChatInjection(platform)
    ? loadNativeModule(loader, "chat-injection", "orvo_chat_injection.node")
    : NO_MODULE
  const injectChat = operation("injectChat")
  if (!injectChat) {
    return {
      addon: makeInertChatInjectionAddon(),
      isNative: false,
      loadError: isLoaded ? "native addon is missing injectChat" : loadError,
    }
  }
  const lastDiagnostics = operation("lastDiagnostics")
  const cancelInjection = operation("cancelInjection")
  return {
    addon: {
      injectChat: decodedOperation(injectChat, ChatInjectionAddonResult, INJECTION_LIMIT),
      lastDiagnostics: lastDiagnostics && decodedOperation(lastDiagnostics, Schema.String),
      cancelInjection: cancelInjection && (() => callNative(cancelInjection, NATIVE_QUERY_LIMIT)),
    },
    isNative: true,
  }
}
