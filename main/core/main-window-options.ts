import type { Theme } from "../../common/app-settings.ts"
import type { BrowserWindowOptions, NativeImage } from "../../shell/types.ts"
import { loadIcon } from "./icons.ts"
import { bridgeScriptPath } from "./page-source.ts"
import { trafficLightPosition } from "./traffic-light.ts"

/** The page's own background, so that the window doesn't flash before its first paint. */
const backgroundColors = { light: "#fcfcfa", dark: "#16171a", system: undefined }

export async function mainWindowOptions(
  theme: Theme,
  platform = process.platform,
): Promise<BrowserWindowOptions> {
  return {
    width: 1280,
    height: 800,
    minWidth: 960,
    minHeight: 600,
    title: "Tessro",
    icon: await windowIconImage(platform),
    show: false,
    backgroundColor: backgroundColors[theme],
    ...titleBar(platform),
    webPreferences: {
      preload: bridgeScriptPath(),
      contextIsolation: true,
      nodeIntegration: false,
      sandbox: false,
      webviewTag: true,
    },
  }
}

function titleBar(platform: NodeJS.Platform): Partial<BrowserWindowOptions> {
  if (platform === "darwin") {
    return { titleBarStyle: "hiddenInset", trafficLightPosition: trafficLightPosition(false) }
  }
  if (platform === "win32") return { titleBarStyle: "hidden", frame: false }
  return { titleBarStyle: "default", frame: true }
}

/** macOS shows the application's icon by itself. */
async function windowIconImage(platform: NodeJS.Platform): Promise<NativeImage | undefined> {
  return platform === "darwin" ? undefined : loadIcon(platform === "win32" ? "icon.ico" : "icon.png")
}
