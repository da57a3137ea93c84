/**
 * How a brand's icon is drawn: as an icon of an installed set, or as a neutral letter tile where no set has the brand.
 * `color` fills the shapes that have no colour of their own; without it a one-colour mark follows the text.
 */
export type BrandIcon = { readonly from: string; readonly color?: string } | { readonly letter: string }

/**
 * Brand icons that aren't simply an icon of an installed set. The build reads this table and bundles an icon with every
 * file that names it (scripts/bundle-icons.ts). Screens don't import it, which would load every logo.
 */
export const BRAND_ICONS: Readonly<Record<string, BrandIcon>> = {
  "orvo-connectors:hubspot-icon": { from: "simple-icons:hubspot", color: "#ff7a59" },
  "orvo-connectors:egnyte": { from: "simple-icons:egnyte", color: "#0aa8a0" },
  "orvo-connectors:linear": { from: "simple-icons:linear" },
  "orvo-connectors:outreach": { letter: "O" },
  "orvo-connectors:seismic": { letter: "S" },
  "orvo-connectors:clay": { letter: "C" },
  "orvo-connectors:trumpet": { letter: "T" },
  "orvo-connectors:glean": { letter: "G" },
  "orvo-connectors:highspot": { letter: "H" },
  "orvo-connectors:gamma": { letter: "G" },
  "orvo-connectors:consensus": { letter: "C" },
  "orvo-connectors:letterai": { letter: "L" },
  "orvo-connectors:zoominfo": { letter: "Z" },
  "orvo-connectors:slite": { letter: "S" },
  "orvo-connectors:gong": { letter: "G" },
  "orvo-connectors:highlevel": { letter: "H" },
  "orvo-connectors:document360": { letter: "D" },
  "orvo-connectors:nooks": { letter: "N" },
  // The sets have marks under these three names, but they belong to other companies.
  "orvo-connectors:apollo": { letter: "A" },
  "orvo-connectors:fathom": { letter: "F" },
  "orvo-connectors:crayon": { letter: "C" },

  "orvo-meeting:zoom": { from: "ph:video-camera-fill" }, // The published mark is a wordmark, a smudge at this size.
  "orvo-meeting:google-meet": { from: "simple-icons:googlemeet" },
  "orvo-meeting:microsoft-teams": { from: "simple-icons:microsoftteams" },
  "orvo-meeting:webex": { from: "simple-icons:webex" },
  "orvo-meeting:zoom-logo": { from: "logos:zoom-icon" },
  "orvo-meeting:google-meet-logo": { from: "logos:google-meet" },
  "orvo-meeting:microsoft-teams-logo": { from: "logos:microsoft-teams" },

  // The backend's catalog uses these names. As published, the first is in a set that we don't ship, the second is a
  // wordmark four times as wide as high, and the third is black, which the dark theme would swallow.
  "vscode-icons:file-type-outlook": { from: "simple-icons:microsoftoutlook", color: "#1a86d9" },
  "logos:zoom": { from: "logos:zoom-icon" },
  "logos:intercom-icon": { from: "logos:intercom-icon", color: "currentColor" },
}
