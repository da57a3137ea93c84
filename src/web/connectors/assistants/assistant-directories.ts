import { runtimeSetting } from "#web/base/runtime-configuration.ts"

/** The outside assistants that can use this product as an MCP connector. Without a listing, the link opens the directory. */
export const ASSISTANT_DIRECTORIES = [
  {
    id: "claude",
    name: "Claude",
    icon: "simple-icons:claude",
    pathHint: "Settings → Connectors → Browse connectors",
    directoryUrl: runtimeSetting("CLAUDE_DIRECTORY_URL") || "https://claude.ai/directory",
  },
  {
    id: "chatgpt",
    name: "ChatGPT",
    icon: "simple-icons:openai",
    pathHint: "Settings → Apps and connectors",
    directoryUrl: runtimeSetting("CHATGPT_DIRECTORY_URL") || "https://chatgpt.com/apps",
  },
] as const
