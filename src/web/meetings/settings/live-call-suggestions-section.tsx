import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import { Button } from "#design-system/controls/button.tsx"
import { FieldNote } from "#design-system/fields/field-note.tsx"
import { Spinner } from "#design-system/status/spinner.tsx"
import { SettingTitle, SwitchSetting } from "./setting-controls.tsx"
import { useLiveCallSuggestionSettings } from "./use-live-call-suggestion-settings.ts"

const CARD_CLASSES = "mt-3 rounded border p-4"

const ProactiveSuggestions = () => {
  const { isError, isSaving, retry, setObjectionsEnabled, setQuestionsEnabled, value } = useLiveCallSuggestionSettings()
  if (isError) {
    return (
      <FieldNote isError>
        Couldn't load your live call suggestions settings.{" "}
        <Button variant="link" className="h-auto p-0" onClick={retry}>
          Retry
        </Button>
      </FieldNote>
    )
  }
  if (!value) return <Spinner size="sm" label="Loading..." />
  return (
    <>
      <SettingTitle>Proactive suggestions</SettingTitle>
      <FieldNote className="mt-1 text-pretty">
        {PRODUCT_NAME} listens for moments where it can help and sends a suggestion during natural pauses — never while
        someone is speaking.
      </FieldNote>
      <SwitchSetting
        className={CARD_CLASSES}
        title="Questions"
        description={`When a customer or prospect asks a question, ${PRODUCT_NAME} suggests the answer.`}
        name="Proactive question suggestions"
        checked={value.proactiveQuestionsEnabled}
        disabled={isSaving}
        onChange={setQuestionsEnabled}
      />
      <SwitchSetting
        className={CARD_CLASSES}
        title="Objections"
        description={`When a customer or prospect pushes back, ${PRODUCT_NAME} suggests a path forward.`}
        name="Proactive objection suggestions"
        checked={value.proactiveObjectionsEnabled}
        disabled={isSaving}
        onChange={setObjectionsEnabled}
      />
    </>
  )
}

export const LiveCallSuggestionsSection = () => (
  <section>
    <h2 className="type-section">Live call suggestions</h2>
    <FieldNote className="mt-1 text-pretty">
      During a live call, {PRODUCT_NAME} sends you a suggestion — the answer to a question, a quick recap, or the exact
      line to say. Suggestions only happen on calls.
    </FieldNote>
    <div className="mt-5 border-t border-border-subtle pt-5">
      <ProactiveSuggestions />
    </div>
  </section>
)
