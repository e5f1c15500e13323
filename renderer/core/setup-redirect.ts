/** The main process sets this parameter in the page's URL, for tests that start with the chat. */
const isSkipped = () => new URLSearchParams(location.search).get("e2eSkipSetup") === "1"

/** Whether a path redirects to the setup wizard: all but the wizard's own do, until it is finished or skipped. */
export const redirectsToSetup = (path: string, setupComplete: boolean) =>
  !setupComplete && !path.startsWith("/setup") && !isSkipped()
