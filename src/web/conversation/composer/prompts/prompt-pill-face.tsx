import { Icon } from "#design-system/icons/icon.tsx"

/** For a `Button` of the outline variant that holds a `PromptPillFace`. */
export const PROMPT_PILL_CLASSES = "h-9 max-w-full rounded-full pr-3.5 pl-1.5"

export const PromptPillFace = ({ icon, text }: { readonly icon: string; readonly text: string }) => (
  <>
    <span className="flex size-5.5 shrink-0 items-center justify-center rounded-full bg-pill-plate">
      <Icon icon={icon} width={14} />
    </span>
    <span className="truncate type-menu leading-5">{text}</span>
  </>
)
