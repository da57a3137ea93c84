import { Button } from "#design-system/controls/button.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { PROMPT_PILL_CLASSES, PromptPillFace } from "#web/conversation/composer/prompts/prompt-pill-face.tsx"

const STARTERS = [
  {
    icon: "ph:clock-counter-clockwise",
    label: "Catch me up",
    description: "Recap what's been said so far in this call",
    prompt: "Catch me up on this call so far — what's been said and where we are.",
  },
  {
    icon: "ph:seal-question",
    label: "What to ask next",
    description: "Get suggested follow-up questions to keep the call moving",
    prompt: "What should I ask next? Suggest a few good follow-up questions based on the conversation.",
  },
  {
    icon: "ph:eye",
    label: "Read the room",
    description: "Gauge sentiment and engagement signals so far",
    prompt: "How is this call going? Gauge sentiment, engagement, and any concerns I should address.",
  },
  {
    icon: "ph:warning",
    label: "Handle an objection",
    description: "Help me respond to a concern that just came up",
    prompt: "Help me handle the objection that just came up — suggest a response.",
  },
  {
    icon: "ph:chart-bar",
    label: "Competitive angle",
    description: "Position against a competitor that came up",
    prompt: "A competitor came up. Help me position against them based on what's been said.",
  },
  {
    icon: "ph:path",
    label: "Mutual action plan",
    description: "Draft a shared plan for next steps with the buyer",
    prompt: "Help me draft a mutual action plan from this call — shared next steps with the buyer.",
  },
]

/** What to ask during a call, where calls have a panel beside the thread. */
export const LiveCallStarters = ({ onSelect }: { readonly onSelect: (prompt: string) => void }) => (
  <fieldset aria-label="Starter prompts" className="flex max-w-document min-w-0 flex-wrap justify-center gap-2">
    {STARTERS.map(({ description, icon, label, prompt }, index) => (
      <Button
        key={label}
        type="button"
        variant="outline"
        aria-label={`Use prompt: ${label}`}
        title={description}
        onClick={() => onSelect(prompt)}
        className={cn(PROMPT_PILL_CLASSES, "animate-fade-in")}
        style={{ animationDelay: `${300 + 60 * index}ms`, animationFillMode: "backwards" }}
      >
        <PromptPillFace icon={icon} text={label} />
      </Button>
    ))}
  </fieldset>
)
