import { useState } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { DropdownMenu, DropdownMenuTrigger } from "#design-system/menus/dropdown-menu.tsx"
import { dialogOnDemand } from "#web/base/code-on-demand.tsx"
import type { PlusMenuActions } from "./plus-menu-content.tsx"

export const PLUS_MENU_LABEL = "Add files, skills, and connectors"

const PlusMenuContent = dialogOnDemand(async () => (await import("./plus-menu-content.tsx")).PlusMenuContent)

export const ComposerPlusMenu = ({ disabled, ...actions }: PlusMenuActions & { readonly disabled: boolean }) => {
  const [isOpen, setOpen] = useState(false)
  if (isOpen && disabled) setOpen(false)
  return (
    <DropdownMenu modal={false} open={isOpen} onOpenChange={setOpen}>
      <DropdownMenuTrigger asChild disabled={disabled}>
        <Button variant="ghost" size="icon" aria-label={PLUS_MENU_LABEL} className="focus-visible:ring-offset-card">
          <Icon icon="ph:plus" />
        </Button>
      </DropdownMenuTrigger>
      <PlusMenuContent open={isOpen} onOpenChange={setOpen} {...actions} />
    </DropdownMenu>
  )
}
