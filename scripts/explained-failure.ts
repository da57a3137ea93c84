/** An error whose message tells the user what to do. It is printed without its stack trace. */
export class ExplainedFailure extends Error {}

export const printFailure = (error: unknown): void =>
  console.error(error instanceof ExplainedFailure ? `\n${error.message}` : error)

/** Runs a command and then exits the process, with code 1 if it has failed. */
export const runOrExplain = async (command: () => Promise<void>): Promise<never> => {
  try {
    await command()
    process.exit(0)
  } catch (error) {
    printFailure(error)
    process.exit(1)
  }
}
