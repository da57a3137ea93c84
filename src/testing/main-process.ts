import { act } from "@testing-library/react"
import { installDesktop } from "./page.ts"

/**
 * A main process that responds on each channel with the given value, or with the function's result, and on other
 * channels with `{}`.
 */
export const installMainProcess = (answers: Readonly<Record<string, unknown>> = {}) => {
  const desktop = installDesktop((channel, payload) => {
    const answer = channel in answers ? answers[channel] : {}
    return typeof answer === "function" ? answer(payload) : answer
  })
  return {
    push: (channel: string, payload: unknown = {}) => act(async () => desktop.push(channel, payload)),
    sentOn: (channel: string) => desktop.sent.filter(([name]) => name === channel).map(([, payload]) => payload),
    channels: () => desktop.sent.map(([channel]) => channel),
    listenerCount: desktop.listenerCount,
  }
}
