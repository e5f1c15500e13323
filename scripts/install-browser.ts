import { findBrowser } from "../shell/browser/find-browser.ts"
import { CommandError } from "./command-error.ts"
import { canInstallDebianPackages, installDebianPackages } from "./debian-packages.mjs"

/** Throws if there is no browser for the window. As root on Debian, installs one instead. */
export function installBrowser(): void {
  const { env } = process
  if (findBrowser(env)) return
  if (env.TESSRO_BROWSER) {
    throw new CommandError(
      `TESSRO_BROWSER names "${env.TESSRO_BROWSER}", and no program is there. Set it to the path of Chromium or Chrome, or unset it to let Tessro look for one.`,
    )
  }
  if (!canInstallDebianPackages()) {
    throw new CommandError(
      'Tessro needs Chromium or Chrome and found neither. Install one ("sudo apt install chromium"), or set TESSRO_BROWSER to its path.',
    )
  }
  const failure = installDebianPackages(["chromium", "fonts-noto-cjk"])
  if (failure) throw new CommandError(`The browser for Tessro's window could not be installed: ${failure}`)
  if (!findBrowser(env)) {
    throw new CommandError(
      "apt-get installed Chromium, but it is not on the search path. Set TESSRO_BROWSER to its path.",
    )
  }
}
