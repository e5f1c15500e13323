import { refuseAlso } from "../../config/refused-keys.ts"
import { testControl } from "./test-control.ts"

/** Makes the program do what a test wants of it. Beyond the one call of this it knows of no test. */
export async function obeyTestControl(command?: string) {
  refuseAlso(() => (testControl().refuseKeys ?? []).map(path => path.split(".")))
  if (command !== "gateway") return
  const { exitCode } = testControl()
  if (exitCode !== undefined) process.exit(exitCode)
  // The other commands need not read the whole server.
  const { wrapGateway } = await import("./gateway.ts")
  wrapGateway()
}
