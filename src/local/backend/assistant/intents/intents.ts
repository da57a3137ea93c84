import type { Reply, Turn } from "../turns/turn.ts"

export const answer = (_turn: Turn): Reply => ({
  text: "I'm the local stand-in for Orvo's assistant, so I can only answer from your calendar, calls, deals and files.",
})
