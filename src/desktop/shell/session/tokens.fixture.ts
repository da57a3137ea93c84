/** An unsigned access token of a user. Two of the same user differ by their serial. */
export const accessTokenOf = (userId: string, serial = 0): string =>
  `head.${Buffer.from(JSON.stringify({ sub: userId, serial })).toString("base64url")}.signature`
