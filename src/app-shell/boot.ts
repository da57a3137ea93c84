// A second, small entry point of the page. It runs while the app's code is still loading, so that the two round trips
// for a token in a browser overlap with that. Everything it imports delays it: no React, no Effect.
import { fetchTokenEarly, identitySettings, usesIdentityClient } from "#web/base/auth/identity-client.ts"

if (usesIdentityClient()) fetchTokenEarly(identitySettings())
