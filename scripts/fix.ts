import { runTool } from "./commands.ts"

/** `npm run fix` formats all files and applies the linter's automatic fixes. */
await runTool("oxlint", ["--fix"], true)
await runTool("oxfmt", [], true)
