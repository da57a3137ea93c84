import type { SeededPeople, World } from "../world.ts"

/** Records usage for the seeded conversations, so that the report matches the threads. */
export const startSettings = ({ threads, usage }: World, _people: SeededPeople): void => {
  for (const { messages, ownerId } of threads.all) {
    let history = ""
    for (const { content, createdAt, role } of messages) {
      if (role === "assistant") {
        usage.record({ userId: ownerId, operation: "chat", prompt: history, reply: content, at: createdAt })
      }
      history += content
    }
  }
}
