/** In the order in which they are offered. The letters are those of the desktop app's global shortcuts. */
export const IN_CALL_PROMPTS = [
  { key: "what-next", kind: "action", label: "Help me respond", hotkey: "R" },
  {
    key: "tell-me-what-to-say",
    kind: "send",
    label: "Tell me what to say",
    hotkey: "S",
    prompt: "Tell me exactly what to say next, as one or two spoken sentences.",
  },
  { key: "catch-up", kind: "action", label: "Catch me up", hotkey: null },
] as const

export type InCallPrompt = (typeof IN_CALL_PROMPTS)[number]
