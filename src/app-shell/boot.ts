// A second, small entry of the built page. It runs while the app's code is still loading, so that the two round trips
// for a browser's token don't follow it. Whatever it imports delays it: no React, no Effect.
import { fetchTokenEarly, identitySettings, usesIdentityClient } from "#web/base/auth/identity-client.ts"

if (usesIdentityClient()) fetchTokenEarly(identitySettings())
