/** Where `npm start` and `npm run dev` listen, on the loopback address only. */
export const DESKTOP_PORT = Number(process.env["ORVO_DESKTOP_PORT"] ?? 4810)
export const WEB_PORT = Number(process.env["ORVO_WEB_PORT"] ?? 4800)

/** Runs a command to its end. The one failure that people meet is a port that another program, or another Orvo, holds. */
export const runOrExplain = async (command: () => Promise<void>): Promise<never> => {
  try {
    await command()
    process.exit(0)
  } catch (error) {
    const isTaken = /EADDRINUSE|already in use/.test(`${error} ${(error as Error).cause}`)
    console.error(
      isTaken ? "A port is taken: does Orvo run already? ORVO_WEB_PORT and ORVO_DESKTOP_PORT name others." : error,
    )
    process.exit(1)
  }
}
