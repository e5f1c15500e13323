import { setFurtherRefusedKeys } from "../../config/refused-keys.ts"
import { testControl } from "./test-control.ts"

/** Applies the control file of a test, if there is one. The gateway calls nothing else in the folder `testing`. */
export async function applyTestControl(command?: string) {
  setFurtherRefusedKeys(() => (testControl().refuseKeys ?? []).map(path => path.split(".")))
  if (command !== "gateway") return
  const { exitCode } = testControl()
  if (exitCode !== undefined) process.exit(exitCode)
  // Imported only here: the other commands needn't load the whole server.
  const { wrapGateway } = await import("./wrap-gateway.ts")
  wrapGateway()
}
