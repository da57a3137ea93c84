export { clipped } from "#contract/text.ts"
