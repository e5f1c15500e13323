import { join } from "node:path"
import { app } from "#shell"
import { wechatFrameOrigin } from "../../../common/wechat-frame.ts"
import type { BrowserWindowOptions, NativeImage } from "../../../shell/types.ts"
import { loadIcon } from "./load-icon.ts"
import { bridgeScriptPath } from "./page-source.ts"
import { trafficLightPosition } from "./traffic-light.ts"

export async function mainWindowOptions(): Promise<BrowserWindowOptions> {
  const { platform } = process
  return {
    width: 1280,
    height: 800,
    minWidth: 960,
    minHeight: 600,
    title: "Tessro",
    icon: await windowIconImage(platform),
    show: false,
    ...titleBar(platform),
    frameDocuments: {
      [`${wechatFrameOrigin}/`]: join(app.getResourcesPath(), "resources", "wechat-login.html"),
    },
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

/** Only for Windows: macOS shows the application's icon, and Linux the page's, which are the same image. */
async function windowIconImage(platform: NodeJS.Platform): Promise<NativeImage | undefined> {
  return platform === "win32" ? loadIcon("icon.ico") : undefined
}
