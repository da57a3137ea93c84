import { createHash } from "node:crypto"

const SCRIPT = /<script\b([^>]*)>([\s\S]*?)<\/script>/gi

/** The page may run its own inline scripts and no other, so the policy names each by its digest. */
export const inlineScriptCspHashes = (html: string): ReadonlyArray<string> =>
  [...html.matchAll(SCRIPT)]
    .filter(([, attributes = "", text = ""]) => !/src\s*=/i.test(attributes) && text.trim() !== "")
    .map(([, , text = ""]) => `'sha256-${createHash("sha256").update(text, "utf8").digest("base64")}'`)

export const buildRendererCsp = (appOrigin: string, scriptHashes: ReadonlyArray<string> = []): string => {
  const directives: ReadonlyArray<ReadonlyArray<string>> = [
    ["default-src", "'self'"],
    ["script-src", "'self'", ...scriptHashes],
    ["connect-src", "'self'", appOrigin, appOrigin.replace(/^http/, "ws")],
    ["style-src", "'self'", "'unsafe-inline'"],
    ["img-src", "'self'", "data:"],
    ["font-src", "'self'", "data:"],
    ["object-src", "'none'"],
    ["base-uri", "'self'"],
    ["form-action", "'self'"],
  ]
  return `${directives.map((directive) => directive.join(" ")).join("; ")};`
}
