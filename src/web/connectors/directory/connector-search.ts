import type { ConnectorCardModel } from "../cards/connector-card-model.ts"

/** Whether the query's characters occur in the name in their order, as "gcal" in "Google Calendar". */
export const fuzzyNameMatch = (query: string, name: string): boolean => {
  const wanted = Array.from(query.trim().toLowerCase())
  let found = 0
  for (const character of name.toLowerCase()) if (character === wanted[found]) found++
  return found === wanted.length
}

export const filterConnectorCards = <Card extends Pick<ConnectorCardModel, "helperText" | "name">>(
  cards: ReadonlyArray<Card>,
  query: string,
): ReadonlyArray<Card> => {
  const text = query.trim().toLowerCase()
  return cards.filter(({ helperText, name }) => fuzzyNameMatch(text, name) || helperText.toLowerCase().includes(text))
}
