import { TOAST_CARD_AREA } from "#contract/overlay/overlay-measures.ts"
import type { OverlayShowPayload } from "#contract/overlay/overlay.ts"
import type { PromptKind } from "#contract/overlay/quick-prompt.ts"
import { Badge } from "#design-system/status/badge.tsx"
import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { OrvoLogo } from "#design-system/icons/orvo-logo.tsx"
import { OVERLAY_ICONS } from "../overlay-icons.ts"
import { PROMPT_ICON, PROMPT_LABEL } from "../quick-prompts.ts"
import { TAKES_NO_FOCUS } from "../takes-no-focus.ts"
import { DismissButton } from "./card-buttons.tsx"
import { ResponseBody } from "./response-body.tsx"
import { ToastFrame } from "./toast-frame.tsx"
import { showsBody, showsCopy, toToastViewModel } from "./toast-view-model.ts"

const RESPONSE_TOAST_WIDTH_PX = 360

const PromptBadge = ({ prompt }: { readonly prompt: PromptKind }) => (
  <Badge variant="outline">
    <Icon icon={PROMPT_ICON[prompt]} width={14} />
    {PROMPT_LABEL[prompt]}
  </Badge>
)

interface ResponseToastProps {
  readonly payload: OverlayShowPayload
  readonly onPrimary: () => void
  readonly onDismiss: () => void
  readonly onCopy: () => void
}

/** The answer to a quick prompt. The main process opens the thread and copies the text. */
export const ResponseToast = ({ onCopy, onDismiss, onPrimary, payload }: ResponseToastProps) => {
  const model = toToastViewModel(payload)
  return (
    <ToastFrame width={RESPONSE_TOAST_WIDTH_PX}>
      <div
        data-toast-card
        className="flex flex-col gap-3 overflow-hidden rounded-large border bg-card px-5 pt-4 pb-5 shadow-dock"
        style={{ maxHeight: TOAST_CARD_AREA.height }}
      >
        <div className="flex items-center gap-2 select-none">
          <OrvoLogo />
          <h1 className="truncate type-badge">{model.title}</h1>
          {model.promptKind && <PromptBadge prompt={model.promptKind} />}
          <DismissButton className="-mr-2 ml-auto" onClick={onDismiss} />
        </div>
        {showsBody(model) && <ResponseBody subtitle={model.subtitle} treatment={model.treatment} />}
        {(!model.hideCta || showsCopy(model)) && (
          <div className="-mb-1 flex items-center gap-3">
            {!model.hideCta && (
              <Button variant="link" className="-ml-4" onClick={onPrimary}>
                {model.primaryLabel}
              </Button>
            )}
            {showsCopy(model) && (
              <Button variant="ghost" size="sm" className="-mr-3 ml-auto" onClick={onCopy} {...TAKES_NO_FOCUS}>
                <Icon icon={OVERLAY_ICONS.copy} />
                Copy
              </Button>
            )}
          </div>
        )}
      </div>
    </ToastFrame>
  )
}
