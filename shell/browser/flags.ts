import { givenClass } from "./window-classes.ts"

interface WindowFlagOptions {
  profile: string
  /** The page that the window shows first. */
  startPage: string
  isRoot: boolean
}

interface BrowserFlagOptions extends WindowFlagOptions {
  headless: boolean
  switches: Map<string, string | undefined>
}

const unwantedFeatures = [
  "Translate",
  "MediaRouter",
  "OptimizationHints",
  "PasswordManagerOnboarding",
  "AcceptCHFrame",
  // Asks for pictures, films and sounds at an "http:" address by "https:", where many of these hosts have nothing.
  "AutoupgradeMixedContent",
  // Asks its maker what a form's fields are for.
  "AutofillServerCommunication",
  // Asks its maker's server for the time.
  "NetworkTimeServiceQuerying",
]

const wantedFeatures = [
  // A previewed page that hangs would otherwise take all later ones with it: they'd share its process.
  "IsolateSandboxedIframes:grouping/per-document",
  // No frame takes the focus by itself, and with it what the user is typing elsewhere.
  "BlockingFocusWithoutUserActivation",
]

/** Nothing listens there. Some of the browser's own requests can't be switched off, only sent astray. */
const nowhere = "http://127.0.0.1:9"

/** For one more window of a browser that runs already with this profile. */
export function windowFlags({ profile, startPage, isRoot }: WindowFlagOptions): string[] {
  return [
    `--user-data-dir=${profile}`,
    `--class=${givenClass()}`,
    // Its sandbox refuses to work for root.
    ...(isRoot ? ["--no-sandbox"] : []),
    // Without this a bar above the page warns of some of the flags here.
    "--test-type",
    `--app=${startPage}`,
  ]
}

/**
 * The browser as a plain window: nothing of its own on the screen, and on the network only the dictionary by which it
 * marks misspelled words.
 */
export function browserFlags(options: BrowserFlagOptions): string[] {
  const { headless, switches } = options
  return [
    "--remote-debugging-pipe",
    "--no-first-run",
    "--no-default-browser-check",
    "--hide-crash-restore-bubble",
    "--noerrdialogs",
    "--password-store=basic",
    "--disable-breakpad",
    "--disable-background-networking",
    "--disable-client-side-phishing-detection",
    "--disable-component-update",
    `--component-updater=url-source=${nowhere}`,
    `--gaia-url=${nowhere}`,
    "--disable-default-apps",
    "--disable-domain-reliability",
    "--disable-quic",
    "--disable-search-engine-choice-screen",
    "--disable-sync",
    // Otherwise the first error that the page's libraries make, at each start, has all their code read once more.
    "--js-flags=--no-enable-lazy-source-positions",
    // The page works on while its window is hidden.
    "--disable-background-timer-throttling",
    "--disable-backgrounding-occluded-windows",
    "--disable-renderer-backgrounding",
    "--disable-hang-monitor",
    // Drafts live in the page's local storage: after a crash the last second is missing, not the last five.
    "--enable-aggressive-domstorage-flushing",
    // For the shell's own small extension, which only the pipe can load.
    "--enable-unsafe-extension-debugging",
    `--disable-features=${unwantedFeatures.join(",")}`,
    `--enable-features=${wantedFeatures.join(",")}`,
    ...(headless ? ["--headless=new", "--screen-info={1920x1080}"] : []),
    ...[...switches].map(([name, value]) => (value === undefined ? `--${name}` : `--${name}=${value}`)),
    ...windowFlags(options),
  ]
}
