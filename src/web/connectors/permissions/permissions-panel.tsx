import { useEffect, useEffectEvent, useRef, useState } from "react"
import { FieldNote } from "#design-system/fields/field-note.tsx"
import { AccordionContent, AccordionItem, AccordionTrigger } from "#design-system/layout/accordion.tsx"
import { FailureNotice } from "#design-system/status/failure-notice.tsx"
import { Skeleton } from "#design-system/status/skeleton.tsx"
import type { ActionOutcome } from "#web/account/action-outcome.ts"
import type { ToolPolicyView } from "#web/api/connectors/data-source-tools.ts"
import type { ToolPolicy } from "#web/api/connectors/tool-policy.ts"
import { useDataSourcePolicies } from "../data-sources/use-data-source-policies.ts"
import {
  PERMISSION_SECTIONS,
  type SectionDefinition,
  sectionLevelLabel,
  sectionPolicyLevel,
  TOOL_POLICY_LABELS,
} from "./permission-rules.ts"
import { SectionPolicyMenu, ToolPolicyToggle } from "./policy-controls.tsx"
import { useDataSourceTools } from "./use-data-source-tools.ts"

interface SectionProps extends SectionDefinition {
  readonly tools: ReadonlyArray<ToolPolicyView>
  readonly pendingTools: ReadonlyArray<string>
  readonly isPending: boolean
  readonly effectiveByTool: ReadonlyMap<string, ToolPolicy>
  readonly onSetTool: (name: string, policy: ToolPolicy) => void
  readonly onSetSection: (policy: ToolPolicy) => void
}

const PermissionSection = (props: SectionProps) => {
  const { section, title, tools, pendingTools, isPending, effectiveByTool } = props
  const [isOpen, setOpen] = useState(true)
  const level = sectionPolicyLevel(tools)
  const isLocked = isPending || pendingTools.length > 0 || level === "empty"
  return (
    <AccordionItem open={isOpen} onToggle={() => setOpen(!isOpen)} className="border-t border-b-0 border-border-subtle">
      <AccordionTrigger
        trailing={
          <SectionPolicyMenu sectionTitle={title} level={level} disabled={isLocked} onSelect={props.onSetSection} />
        }
      >
        {title} <span className="type-micro text-muted-foreground tabular-nums">{tools.length}</span>
      </AccordionTrigger>
      <span className="sr-only" data-testid={`ds-section-level-${section}`}>
        {sectionLevelLabel(level)}
      </span>
      <AccordionContent className="pb-3 sm:pl-6.5">
        {tools.length === 0 && <FieldNote>No tools in this section.</FieldNote>}
        <ul>
          {tools.map(({ description, escalated, name, policy }) => (
            <li key={name} className="relative flex items-center gap-4 py-2">
              <div className="flex min-w-0 flex-1 flex-col gap-0.5 wrap-anywhere">
                <p className="type-label">{name}</p>
                {description && <FieldNote>{description}</FieldNote>}
                {effectiveByTool.has(name) && (
                  <span className="sr-only" data-testid={`ds-tool-effective-${name}`}>
                    {TOOL_POLICY_LABELS[effectiveByTool.get(name)!]}
                  </span>
                )}
              </div>
              <ToolPolicyToggle
                label={name}
                policy={policy}
                escalated={escalated}
                disabled={isPending || pendingTools.includes(name)}
                onSelect={(next) => props.onSetTool(name, next)}
              />
            </li>
          ))}
        </ul>
      </AccordionContent>
    </AccordionItem>
  )
}

const PermissionSectionSkeleton = ({ title }: { readonly title: string }) => (
  <div className="flex flex-col gap-3 border-t border-border-subtle py-4 sm:pl-6.5">
    <p className="type-button">{title}</p>
    <Skeleton className="h-9" />
    <Skeleton className="h-9" />
  </div>
)

const LeftOutToolsNotice = ({ count }: { readonly count: number }) =>
  count > 0 && (
    <FieldNote data-testid="ds-left-out-tools" className="border-t border-border-subtle pt-4">
      {count === 1
        ? "1 tool unavailable: its input schema is too large to send to the AI model."
        : `${count} tools unavailable: their input schemas are too large to send to the AI model.`}
    </FieldNote>
  )

interface PanelProps {
  readonly provider: string
  readonly lacksEditing: boolean
  /** Runs a change and shows its failure. */
  readonly attempt: (action: () => Promise<ActionOutcome>) => void
}

const PermissionSections = ({ provider, lacksEditing, attempt }: PanelProps) => {
  const read = useDataSourceTools(provider)
  const { effectiveByTool, refresh: refreshPolicies } = useDataSourcePolicies(provider)

  // A wider grant may bring other tools.
  const lackedEditing = useRef(lacksEditing)
  const readAgain = useEffectEvent(() => {
    read.refresh()
    refreshPolicies()
  })
  useEffect(() => {
    if (lackedEditing.current && !lacksEditing) readAgain()
    lackedEditing.current = lacksEditing
  }, [lacksEditing])

  if (read.isInitialLoading) {
    return (
      <div data-testid="ds-tools-skeleton">
        {PERMISSION_SECTIONS.map(({ section, title }) => (
          <PermissionSectionSkeleton key={section} title={title} />
        ))}
      </div>
    )
  }
  if (read.isUnavailable) {
    return (
      <FailureNotice onRetry={read.refresh}>Unable to load tool permissions. Please try again later.</FailureNotice>
    )
  }
  return (
    <>
      {PERMISSION_SECTIONS.map(({ section, title }) => (
        <PermissionSection
          key={section}
          section={section}
          title={title}
          tools={section === "read_only" ? read.tools.readOnly : read.tools.writeAndDelete}
          pendingTools={read.pendingTools}
          isPending={read.pendingSections.includes(section)}
          effectiveByTool={effectiveByTool}
          onSetTool={(name, policy) => attempt(() => read.setToolPolicy(name, policy))}
          onSetSection={(policy) => attempt(() => read.setSectionPolicy(section, policy))}
        />
      ))}
      <LeftOutToolsNotice count={read.leftOutTools.length} />
    </>
  )
}

/** What the assistant may do with each tool of a working connection. */
export const PermissionsPanel = (props: PanelProps) => (
  <section aria-label="Permissions">
    <h3 className="type-title">Permissions</h3>
    <FieldNote className="mt-1 mb-3">Choose what Orvo is allowed access to.</FieldNote>
    <PermissionSections {...props} />
  </section>
)
