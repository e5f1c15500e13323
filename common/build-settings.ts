/** Values of this build that are no user's settings. An empty one hides or disables what needs it. */
export const buildSettings = {
  /** The menu's Help entries. */
  documentationUrl: "",
  issueTrackerUrl: "",
  /** Setup guides of the messaging channels: their texts hold only a path below one of these two. */
  helpWikiUrl: "",
  brantlixDocumentationUrl: "",
  /** In the settings' section "About". */
  websiteUrl: "",
  /** Shown and drawn as a QR code in the settings' section "Support". */
  supportPhone: "",
  supportUrl: "",
  /** The folder "release" that `npm run release` writes, on a web server. `TESSRO_UPDATE_FEED_BASE_URL` goes before it. */
  updateFeedUrl: "",
  /** Where Python and its packages come from when their own servers can't be reached. Both are needed. */
  pythonMirrorUrl: "",
  packageIndexMirrorUrl: "",
  /** Answers "/generate_204" when their own servers can be reached. */
  connectivityCheckUrl: "",
  /** The service that gets the few usage events. Both are needed. */
  analyticsUrl: "",
  analyticsKey: "",
  /** Requests to this provider name the application and its site. */
  openRouterApiHost: "openrouter.ai",
  attributionSiteUrl: "https://tessro.localhost",
}
