/** Settings that are the same for all users of a build. An empty one hides or disables the feature that needs it. */
export const buildSettings = {
  /** The links of the Help menu. */
  documentationUrl: "",
  issueTrackerUrl: "",
  /**
   * The base URLs of the messengers' setup guides: the translated texts contain only the paths. The second one is also
   * a link of the Help menu.
   */
  helpWikiUrl: "",
  brantlixDocumentationUrl: "",
  /** Shown in the settings, under "About". */
  websiteUrl: "",
  /** Shown in the settings, under "Support". The URL is also drawn as a QR code. */
  supportPhone: "",
  supportUrl: "",
  /**
   * The URL of the folder `release`, which `npm run release` writes, on a web server. `TESSRO_UPDATE_FEED_BASE_URL`
   * overrides it.
   */
  updateFeedUrl: "",
  /** Mirrors for Python and its packages, for networks that can't reach the usual servers. Both must be set. */
  pythonMirrorUrl: "",
  packageIndexMirrorUrl: "",
  /** The base URL of a server that responds to "/generate_204" only in networks that need no mirrors. */
  connectivityCheckUrl: "",
  /** The service that collects usage events. Both must be set. */
  analyticsUrl: "",
  analyticsKey: "",
  /** The gateway's requests to this host say that they come from Tessro, and name its website. */
  openRouterApiHost: "openrouter.ai",
  attributionSiteUrl: "https://tessro.localhost",
}
