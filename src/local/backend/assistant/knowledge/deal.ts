import type { Owned } from "../../ownership.ts"

interface DealNote {
  readonly text: string
  readonly at: number
}

/** A simulated record of the team's CRM, which the assistant reads through the HubSpot connector. */
export interface Deal extends Owned {
  readonly company: string
  /** One sentence on what the company does. */
  readonly about: string
  readonly contact: { readonly name: string; readonly role: string; readonly email: string }
  readonly stage: string
  /** In dollars a year. */
  readonly amount: number
  readonly closesAt: number
  readonly nextStep: string
  readonly risks: ReadonlyArray<string>
  /** Questions that the seller still has to ask the contact, the most important first. */
  readonly openQuestions: ReadonlyArray<string>
  /** Oldest first. */
  readonly notes: Array<DealNote>
}
