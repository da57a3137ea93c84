/*
 * Pins how hosts and URLs map to connectors, with lookalike hosts and malformed input beside the
 * ordinary cases.
 */
import { expect, test } from "vitest"
import { connectorForHost, isKnownSourceUrl, isTenantSubdomainHost, urlBelongsToProvider } from "./known-hosts.ts"

test.each([
  ["www.notion.so", "notion", "www.notion.so"],
  ["acme.notion.so", "notion", "notion.so"],
  ["docs.google.com", "drive", "docs.google.com"],
  ["app.slack.com", "slack", "slack.com"],
  ["gamma.app", "gamma", "gamma.app"],
  ["acme.slite.com", "slite", "slite.com"],
])("%s belongs to %s", (host, provider, knownHost) => {
  expect(connectorForHost(host)).toEqual({ provider, knownHost })
})

// Suffixes match at a dot, gamma.app matches exactly, and a tenant needs one non-empty, unreserved
// label.
test.each([
  "google.com",
  "notslack.com",
  "slack.com.example",
  "help.gamma.app",
  "slite.com",
  ".slite.com",
  "www.slite.com",
  "a.b.slite.com",
])("%s belongs to no connector", (host) => {
  expect(connectorForHost(host)).toBeNull()
})

// "constructor" is an inherited object key, which the own-key lookup must ignore.
test("a tenant's host is its own connector's only", () => {
  expect(["slite", "notion", "constructor"].map((slug) => isTenantSubdomainHost("acme.slite.com", slug))).toEqual([
    true,
    false,
    false,
  ])
})

// Text before @ is user info, so that host is example.com. Connectors without known hosts accept
// anything.
test.each([
  ["https://Docs.Google.com/d/1", "drive", true],
  ["https://mail.google.com/mail", "drive", false],
  ["https://docs.google.com@example.com/", "drive", false],
  ["no link", "drive", false],
  ["no link", "linear", true],
  ["no link", "constructor", true],
])("%s for %s: %s", (url, slug, belongs) => {
  expect(urlBelongsToProvider(url, slug)).toBe(belongs)
})

// The array would stringify to a valid link, so only real strings count.
test.each([
  ["https://acme.slack.com/archives/1", true],
  ["http://us02web.zoom.us/rec/1", true],
  ["https://gamma.app/docs/1", true],
  ["https://help.gamma.app/1", false],
  ["ftp://slack.com/1", false],
  [["https://slack.com"], false],
])("%j may be cited as a link: %s", (value, isKnown) => {
  expect(isKnownSourceUrl(value)).toBe(isKnown)
})
