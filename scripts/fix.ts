import { runTool } from "./commands.ts"

/** `npm run fix`: formats everything and mends what the linter can mend. */
await runTool("oxlint", ["--fix"], true)
await runTool("oxfmt", [], true)
