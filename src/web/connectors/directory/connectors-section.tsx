export const ConnectorsSection = () => null
