import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import type { SkillImportReport } from "#web/api/skills/skill.ts"

const LEFT_BEHIND_SHOWN_MAX = 10

const leftBehindLine = (names: ReadonlyArray<string>): string => {
  const rest = names.length - LEFT_BEHIND_SHOWN_MAX
  return `Files left behind: ${names.slice(0, LEFT_BEHIND_SHOWN_MAX).join(", ")}${rest > 0 ? `, and ${rest} more` : ""}`
}

export const importReportLines = (
  { descriptionCut, droppedKeys, linkedFiles, provenanceStripped, substitutions }: SkillImportReport,
  leftBehind: ReadonlyArray<string>,
): ReadonlyArray<string> => {
  const lines = [
    droppedKeys.length > 0 && `Frontmatter left out: ${droppedKeys.join(", ")}`,
    ...substitutions.map(({ count, from, to }) => `${from} became ${to}, ${count === 1 ? "once" : `${count} times`}`),
    linkedFiles > 0 && `${linkedFiles} ${linkedFiles === 1 ? "link" : "links"} to files that were not imported`,
    descriptionCut && "The description was shortened to fit",
    provenanceStripped && `The export notes from ${PRODUCT_NAME} were removed`,
    leftBehind.length > 0 && leftBehindLine(leftBehind),
  ].filter((line) => line !== false)
  return lines.length > 0 ? lines : ["Imported as written"]
}
