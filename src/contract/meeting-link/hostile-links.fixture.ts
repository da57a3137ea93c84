/** Texts of about the given length that would cause quadratic backtracking in a careless pattern. */
export const hostileLinks = (length: number): Readonly<Record<string, string>> => {
  const run = (piece: string) => piece.repeat(length / piece.length)
  const launch = "https://teams.microsoft.com/light-meetings/launch?coords="
  const coords = (piece: string, head = "{") =>
    launch + encodeURIComponent(btoa(head + piece.repeat((length * 0.7) / piece.length)))
  return {
    slashes: `https://zoom.us/j/1${run("/")}x`,
    digits: `https://zoom.us/j/${run("1-")}x`,
    escapes: `https://zoom.us/my/${run("%25")}%`,
    segments: `https://teams.microsoft.com${run("/meetup-join")}`,
    parameters: `https://a.webex.com/j.php?${run("&MTI")}`,
    padding: `${launch}${run("====")}AAAA`,
    keys: coords('"conversationId" '),
    "open string": coords('\\"', '{"conversationId":"'),
    punctuation: `https://zoom.us/j/1${run(".")}x`,
    schemes: run("http://"),
  }
}
