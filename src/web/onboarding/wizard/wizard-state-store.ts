import { Option, Schema } from "effect"
import { NullableText, nullWhenAbsent } from "#contract/common/field-kinds.ts"
import { PainPoint } from "#web/api/onboarding/onboarding.ts"
import { storedValue } from "#web/base/storage/persisted-atom.ts"

export const WIZARD_STEPS = ["pain-points", "workflow-stages", "setup"] as const
export type WizardStep = (typeof WIZARD_STEPS)[number]

const WizardState = Schema.Struct({
  step: Schema.Literals(WIZARD_STEPS),
  painPoints: Schema.Array(Schema.String),
  websiteSavedHost: NullableText,
  setupUrlInput: nullWhenAbsent(Schema.String),
})

export type WizardState = typeof WizardState.Type & { readonly painPoints: ReadonlyArray<PainPoint> }

/** Keeps the wizard's progress across a reload and across the redirect to a calendar's consent page. */
const stored = storedValue({
  key: "onboarding.wizard.state",
  schema: Schema.fromJsonString(WizardState),
  area: "session",
  perUser: true,
  owner: "[onboarding-ftux]",
})

const toPainPoint = Schema.decodeUnknownOption(PainPoint)

export const wizardStateStore = {
  /** A pain point that this version doesn't know is left out. */
  read: (): WizardState | null => {
    const state = stored.read()
    return state && { ...state, painPoints: state.painPoints.flatMap((id) => Option.toArray(toPainPoint(id))) }
  },
  write: (state: WizardState): void => void stored.write(state),
  clear: (): void => void stored.write(null),
}
