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
 * The start-up steps in their order, which begin when the shell is ready. What the window doesn't need is imported
 * inside a step's `run`: everything that is imported earlier delays the first paint.
 */
export const startupSteps: StartupStep[] = [
  // First, so that the log file has the lines of all other steps.
  loggerStep,
  // Before the window, which needs the menu's keyboard shortcuts and its language.
  appMenuStep,
  // Before the window, so that none of the page's requests bypasses the proxy.
  proxyStep,
  mainWindowStep,
  // Before anything can write the gateway's files, so the page's requests wait for it. After an update, it copies files
  // for a while, so the window opens first.
  upgradeSnapshotStep,
  // The host modules need the manager.
  gatewayManagerStep,
  // After the window opens, since the desktop may ask the user to unlock the key ring, and before anything reads or
  // stores a secret.
  keyRingStep,
  // As early as the steps that it depends on allow, since the page's first requests wait for it.
  hostServicesStep,
  // From here on, the page gets its responses, and no step delays them.
  trayStep,
  startFeaturesStep,
  // Takes as long as the gateway's start. A step that needs a running gateway belongs after it.
  gatewayAutoStartStep,
]
