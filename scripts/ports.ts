/** Where `npm start` and `npm run dev` listen, on the loopback address only. */
export const DESKTOP_PORT = Number(process.env["ORVO_DESKTOP_PORT"] ?? 4810)
export const WEB_PORT = Number(process.env["ORVO_WEB_PORT"] ?? 4800)
