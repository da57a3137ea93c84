import { Icon } from "#design-system/icons/icon.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { FOCUS_RING } from "#design-system/styles/shared-classes.ts"
import { CATCH_UP_PROMPTS, workspaceInWords } from "./catch-up-prompts.ts"

interface Props {
  readonly workspaceName: string
  readonly disabled: boolean
  readonly onSelect: (prompt: string) => void
}

export const CatchUpCards = ({ workspaceName, disabled, onSelect }: Props) => (
  <ul aria-label="Quick prompts" className="grid grid-cols-1 gap-3 @2xl:grid-cols-3">
    {CATCH_UP_PROMPTS.map(({ description, icon, label, promptFor }, index) => (
      <li
        key={label}
        className="flex animate-fade-in"
        style={{ animationDelay: `${100 + 70 * index}ms`, animationFillMode: "backwards" }}
      >
        <button
          type="button"
          disabled={disabled}
          className={cn(
            "flex flex-1 items-center gap-3 rounded border border-border p-4 text-start transition-colors hover:bg-secondary-hover disabled:opacity-45 @2xl:flex-col @2xl:items-start",
            FOCUS_RING,
          )}
          onClick={() => onSelect(promptFor(workspaceInWords(workspaceName)))}
        >
          <span className="flex size-8 shrink-0 items-center justify-center rounded bg-icon-plate text-muted-foreground">
            <Icon icon={icon} />
          </span>
          <span className="min-w-0">
            <span className="block type-button leading-5">{label}</span>
            <span className="block type-helper text-pretty text-muted-foreground">{description}</span>
          </span>
        </button>
      </li>
    ))}
  </ul>
)
