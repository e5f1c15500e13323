import type { StartupStep } from "./step.ts"
import { appMenuStep } from "./steps/app-menu.ts"
import { gatewayAutoStartStep } from "./steps/gateway-auto-start.ts"
import { gatewayManagerStep } from "./steps/gateway-manager.ts"
import { hostServicesStep } from "./steps/host-services.ts"
import { keyRingStep } from "./steps/key-ring.ts"
import { loggerStep } from "./steps/logger.ts"
import { mainWindowStep } from "./steps/main-window.ts"
import { proxyStep } from "./steps/proxy.ts"
import { startFeaturesStep } from "./steps/start-features.ts"
import { trayStep } from "./steps/tray.ts"
import { upgradeSnapshotStep } from "./steps/upgrade-snapshot.ts"

/**
 * What happens once the shell is ready, in this order. A step's file imports what only the later steps need inside
 * its `run`: everything imported before the window costs time until its first paint.
 */
export const startupSteps: StartupStep[] = [
  // First, so that every other step's lines reach the log file.
  loggerStep,
  // Before the window: it may show the menu's keys, and a menu in the wrong language would flash.
  appMenuStep,
  // The page sends nothing past the proxy.
  proxyStep,
  mainWindowStep,
  // Before anything can write the gateway's files: the page's requests wait for it. After an update it copies for a
  // while, and the window is there already.
  upgradeSnapshotStep,
  // Host modules are given the manager.
  gatewayManagerStep,
  // The desktop may ask the user to open it, over the window. Whoever reads or stores a secret comes after that.
  keyRingStep,
  // Right after the window: the page's first requests wait for it. What the host modules are given is made before.
  hostServicesStep,
  // From here on the page is served, and nothing holds it up.
  trayStep,
  startFeaturesStep,
  // Takes as long as the gateway does; what needs a gateway comes after it.
  gatewayAutoStartStep,
]
