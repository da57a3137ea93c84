export const SKILL_ROUTE = "/customize/skills/$skillId"

export const skillPath = (id: string): string => SKILL_ROUTE.replace("$skillId", encodeURIComponent(id))
