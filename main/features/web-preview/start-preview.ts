import type { HostService } from "../../../common/host-api.ts"
import { onMainWindow } from "../../core/window/main-window.ts"
import { WebBrowserGuestRegistry } from "./guest-registry.ts"
import { createWebBrowserSession } from "./preview-session.ts"
import { createWebBrowserHostService } from "./web-preview-service.ts"
import { installWebviewGuard } from "./webview-guard.ts"

export function startPreview(): HostService<"webBrowser"> {
  const registry = new WebBrowserGuestRegistry()
  const session = createWebBrowserSession(registry)
  onMainWindow(({ webContents }) => {
    installWebviewGuard(webContents, { session, registry })
  })
  return createWebBrowserHostService({ registry })
}
