import { ipcMain } from "#shell"
import { createPathActions } from "./path-actions.ts"
import { legacyWritableRoots } from "./path-gate.ts"

/** Registers the actions on files for callers from before the host modules, which pass their arguments one by one. */
export function registerLegacyFileChannels(): void {
  const actions = createPathActions({ writableRoots: legacyWritableRoots, noPath: "outsideSandbox" })
  for (const [name, action] of Object.entries(actions)) {
    ipcMain.handle(`file:${name}`, (_event, ...values: [unknown, unknown]) => action(...values))
  }
}
