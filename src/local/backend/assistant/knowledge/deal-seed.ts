import { DAY_MINUTES, MINUTE_MS } from "../../time.ts"
import type { SeededPeople } from "../../world.ts"
import type { Deal } from "./deal.ts"

export const seededDeals = ({ idris, mara }: SeededPeople, now: number): ReadonlyArray<Deal> => {
  const inDays = (days: number) => now + days * DAY_MINUTES * MINUTE_MS
  const note = (daysAgo: number, text: string) => ({ text, at: inDays(-daysAgo) })
  return [
    {
      id: "4101",
      ownerId: mara.id,
      company: "Vessim Freight",
      about: "A family-owned haulier that runs regional freight from its own depots.",
      contact: { name: "Ada Vessim", role: "Chief Operating Officer", email: "ada@vessim.example" },
      stage: "Pilot",
      amount: 126_000,
      closesAt: inDays(18),
      nextStep: "Agree on the rollout and send an offer",
      risks: ["Their security team hasn't signed off", "Ada doubts that drivers will open a second app"],
      openQuestions: [
        "What does your security team need from us to sign off?",
        "How many depots would take part in a rollout?",
      ],
      notes: [
        note(29, "The pilot started in two depots."),
        note(9, "Planning a day now takes 40 minutes, down from 95."),
        note(2, "Late arrivals fell from eleven a week to four."),
      ],
    },
    {
      id: "4102",
      ownerId: mara.id,
      company: "Ostrel Health",
      about: "Delivers medicines and lab samples for a group of eleven clinics.",
      contact: { name: "Ben Okafor", role: "Head of Information Security", email: "ben@ostrel.example" },
      stage: "Security review",
      amount: 84_000,
      closesAt: inDays(47),
      nextStep: "Get a date for the end of the security review",
      risks: ["No pilot can start before the review ends", "We haven't met anybody who owns the budget"],
      openQuestions: ["By when do you expect the security review to end?", "Who owns the budget for a pilot?"],
      notes: [
        note(16, "The courier team liked the demo and asked for a pilot."),
        note(3, "Ben wants to know where data is kept, who can read it, and when it is deleted."),
      ],
    },
    {
      id: "4103",
      ownerId: mara.id,
      company: "Pellowby Foods",
      about: "Supplies chilled food to restaurants, and has been a customer for two years.",
      contact: { name: "Ines Carvalho", role: "Head of Logistics", email: "ines@pellowby.example" },
      stage: "Renewal",
      amount: 48_000,
      closesAt: inDays(9),
      nextStep: "Get the renewal signed at last year's price",
      risks: ["Nine of their forty seats are used less than once a week", "Routewell has sent them a cheaper offer"],
      openQuestions: [
        "Is there anything that would keep you from renewing this month?",
        "How many people sign in only now and then?",
      ],
      notes: [
        note(21, "Ines wants the same forty seats for another twelve months."),
        note(5, "Their finance team asked why occasional users cost a full seat."),
      ],
    },
    {
      id: "4104",
      ownerId: mara.id,
      company: "Tindral",
      about: "A building supplier with thirty trucks, which plans its routes in a spreadsheet.",
      contact: { name: "Jonas Tindral", role: "Head of Operations", email: "jonas@tindral.example" },
      stage: "Discovery",
      amount: 36_000,
      closesAt: inDays(75),
      nextStep: "Work out the savings from last month's routes",
      risks: ["Jonas's sister runs the finances and hasn't seen any numbers"],
      openQuestions: [
        "Could your sister join us when we go through the numbers?",
        "What does an hour's delay of the fleet cost you?",
      ],
      notes: [note(1, "At the site visit: a sick driver delays the whole fleet by an hour.")],
    },
    {
      id: "4105",
      ownerId: idris.id,
      company: "Quennby Retail",
      about: "Runs sixty hardware stores, and delivers from three warehouses.",
      contact: { name: "Noor Haddad", role: "Supply Chain Director", email: "noor@quennby.example" },
      stage: "Negotiation",
      amount: 210_000,
      closesAt: inDays(26),
      nextStep: "Answer their changes to the contract",
      risks: ["They want 22% off, which needs Finance and a term of three years"],
      openQuestions: [
        "Would a term of three years work, if it gets you the price?",
        "Is liability the last open point for your legal team?",
      ],
      notes: [note(4, "Their legal team returned the contract with two changes on liability.")],
    },
  ]
}
