/** The main process writes it into the page's address, for tests that begin with the chat. */
const isSkipped = () => new URLSearchParams(location.search).get("e2eSkipSetup") === "1"

/** Until the wizard of the first start is finished or skipped, every other path leads to it. */
export const leadsToSetup = (path: string, setupComplete: boolean) =>
  !setupComplete && !path.startsWith("/setup") && !isSkipped()
