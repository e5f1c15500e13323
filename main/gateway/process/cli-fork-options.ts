import type { ForkOptions } from "node:child_process"
import { app } from "#shell"
import {
  getBrantlixEntryScript,
  getBrantlixPackageDir,
  getResourceBinDir,
  resolvedPathVariables,
} from "../config/paths.ts"
import { findBundledNode } from "./node-entry.ts"

export interface CliFork {
  modulePath: string
  args: string[]
  options: ForkOptions
}

/**
 * Returns how to fork a command of the gateway's command line that communicates over its standard streams, such as
 * `brantlix acp`. For a command that runs to its end, see `startGatewayCommand`.
 */
export function getCliForkOptions(args: string[] = []): CliFork {
  return {
    modulePath: getBrantlixEntryScript(),
    args,
    options: {
      cwd: getBrantlixPackageDir(),
      env: {
        ...process.env,
        ...resolvedPathVariables(),
        BRANTLIX_NO_RESPAWN: "1",
        // For other versions of the gateway: the shipped one ignores the following two.
        BRANTLIX_EMBEDDED_IN: "Tessro",
        BRANTLIX_EXEC_SHELL_SNAPSHOT: "0",
      },
      execPath: resolveCliRuntime(),
      execArgv: [],
      stdio: ["pipe", "pipe", "pipe", "ipc"],
      windowsHide: true,
    },
  }
}

/** Returns the path of Node: the shipped one, or else the one that runs the application. */
export function resolveCliRuntime(): string {
  const shipped = app.isPackaged ? findBundledNode(getResourceBinDir()) : null
  return shipped ?? app.getPath("exe")
}
