import { useNavigate } from "@tanstack/react-router"
import { useId } from "react"
import { TabList, TabPanel } from "#design-system/layout/tabs.tsx"
import { logRejection } from "#web/base/log-rejection.ts"
import { SectionErrorBoundary } from "#web/base/section-error-boundary.tsx"
import { CustomizeSectionHost } from "#web/settings/customize-section-host.tsx"
import { CUSTOMIZE_SECTIONS } from "#web/settings/section-ids.ts"
import { useTrySkill } from "#web/skills/carried-skill.ts"
import { SkillsList } from "#web/skills/library/skills-list.tsx"
import { useSettingsSections } from "../settings/settings-sections.tsx"
import { CustomizeConnectorsTab } from "./customize-connectors-tab.tsx"
import { CustomizeSectionPanel } from "./customize-section-panel.tsx"
import { useOpenSkill } from "./use-open-skill.ts"

type CustomizeTab = (typeof CUSTOMIZE_SECTIONS)[number]

const TAB_LABELS: Record<CustomizeTab, string> = {
  skills: "Skills",
  connectors: "Connectors",
  assistants: "Assistants",
  personality: "Personality",
}
const CUSTOMIZE_TABS = CUSTOMIZE_SECTIONS.map((value) => ({ value, label: TAB_LABELS[value] }))

const TabContent = ({ tab }: { readonly tab: CustomizeTab }) => {
  const sections = useSettingsSections()
  const openSkill = useOpenSkill()
  const trySkill = useTrySkill()
  if (tab === "connectors") return <CustomizeConnectorsTab sections={sections} />
  if (tab !== "skills") return <CustomizeSectionPanel sections={sections} id={tab} />
  return (
    <SectionErrorBoundary sectionName="Skills">
      <SkillsList onOpenSkill={openSkill} onTry={trySkill} />
    </SectionErrorBoundary>
  )
}

export const CustomizePage = ({ tab = "skills" }: { readonly tab: CustomizeTab | undefined }) => {
  const navigate = useNavigate()
  const tabsId = useId()
  const chooseTab = (next: CustomizeTab) =>
    logRejection(navigate({ to: "/customize", search: next === "skills" ? {} : { tab: next }, replace: true }))
  return (
    <CustomizeSectionHost>
      <h1 className="type-greeting">Customize</h1>
      <TabList
        label="Customize"
        idBase={tabsId}
        items={CUSTOMIZE_TABS}
        value={tab}
        onValueChange={chooseTab}
        className="mt-4 mb-6 max-sm:*:px-2"
      />
      <TabPanel idBase={tabsId} value={tab} focusable={false}>
        <TabContent tab={tab} />
      </TabPanel>
    </CustomizeSectionHost>
  )
}
