import { SectionErrorBoundary } from "#web/base/section-error-boundary.tsx"
import type { SettingsSection } from "#web/settings/section-registry.ts"

interface Props {
  readonly sections: ReadonlyArray<SettingsSection>
  readonly id: string
}

/** Shows a pane of the settings dialog as part of the page. */
export const CustomizeSectionPanel = ({ sections, id }: Props) => {
  const section = sections.find((each) => each.id === id)
  if (!section) return null
  return (
    <SectionErrorBoundary key={id} sectionName={section.label}>
      <section.component />
    </SectionErrorBoundary>
  )
}
