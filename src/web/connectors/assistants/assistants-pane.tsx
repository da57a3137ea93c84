export const AssistantsPane = () => null
