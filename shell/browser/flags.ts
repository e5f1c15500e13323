import { windowClassFlag } from "./window-classes.ts"

interface WindowFlagOptions {
  profile: string
  /** The URL that the window shows first. */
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
  // Requests images, videos and sounds of "http:" URLs over "https:", which many of these hosts don't support.
  "AutoupgradeMixedContent",
  // Asks a server of the browser's maker what a form's fields are for.
  "AutofillServerCommunication",
  // Asks a server of the browser's maker for the time.
  "NetworkTimeServiceQuerying",
]

const wantedFeatures = [
  // Gives each previewed page a process of its own. Otherwise one that hangs would take all later ones with it.
  "IsolateSandboxedIframes:grouping/per-document",
  // Keeps frames from taking the focus without the user's doing, and with it what the user is typing elsewhere.
  "BlockingFocusWithoutUserActivation",
]

/** A URL where nothing listens, for those of the browser's own requests that can't be switched off. */
const unreachableUrl = "http://127.0.0.1:9"

/** Returns the flags for another window of a browser that already runs with this profile. */
export function windowFlags({ profile, startPage, isRoot }: WindowFlagOptions): string[] {
  return [
    `--user-data-dir=${profile}`,
    `--class=${windowClassFlag()}`,
    // The browser's sandbox refuses to work for root.
    ...(isRoot ? ["--no-sandbox"] : []),
    // Hides the bar above the page that warns of some of these flags.
    "--test-type",
    `--app=${startPage}`,
  ]
}

/**
 * Returns the flags for a browser that is a plain window, without any interface of its own. On the network, it loads
 * nothing for itself but the dictionary of its spell checker.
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
    `--component-updater=url-source=${unreachableUrl}`,
    `--gaia-url=${unreachableUrl}`,
    "--disable-default-apps",
    "--disable-domain-reliability",
    "--disable-quic",
    "--disable-search-engine-choice-screen",
    "--disable-sync",
    // Otherwise V8 parses all of the page's code again for the first error that a library creates, at each start.
    "--js-flags=--no-enable-lazy-source-positions",
    // The page continues to work while its window is hidden.
    "--disable-background-timer-throttling",
    "--disable-backgrounding-occluded-windows",
    "--disable-renderer-backgrounding",
    "--disable-hang-monitor",
    // Some settings are only in the page's local storage. With this flag, a crash costs the last second of it, not five.
    "--enable-aggressive-domstorage-flushing",
    // Lets the shell load a small extension into the browser, which is possible only through the pipe.
    "--enable-unsafe-extension-debugging",
    `--disable-features=${unwantedFeatures.join(",")}`,
    `--enable-features=${wantedFeatures.join(",")}`,
    ...(headless ? ["--headless=new", "--screen-info={1920x1080}"] : []),
    ...[...switches].map(([name, value]) => (value === undefined ? `--${name}` : `--${name}=${value}`)),
    ...windowFlags(options),
  ]
}
