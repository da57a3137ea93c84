export const LiveCallSuggestionsSection = () => null
