import { Button, type ButtonProps } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"

/** The button that shows and hides the right rail. */
export const SourcesToggle = ({ open, ...props }: ButtonProps & { readonly open: boolean }) => (
  <Button variant={open ? "active" : "ghost"} size="icon" aria-label="Sources" aria-pressed={open} {...props}>
    <Icon icon="ph:file-text" />
  </Button>
)
