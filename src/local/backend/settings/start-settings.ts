import type { SeededPeople, World } from "../world.ts"

/** The seeded conversations count as usage, so that the report agrees with the threads. */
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
