import { once } from "node:events"
import { existsSync } from "node:fs"
import { logger } from "../../core/logger.ts"
import { getBrantlixEntryScript } from "../../gateway/config/paths.ts"
import { startGatewayCommand } from "../../gateway/process/gateway-command.ts"

/** Writes the cache from which shells complete the commands. */
export const generateCompletionCache = () =>
  runCompletion(["--write-state"], {
    done: "Brantlix completion cache generated",
    exited: "Brantlix completion cache generation exited with code",
  }).catch(error => logger.warn("Failed to generate completion cache:", error))

/** Makes the user's shell load the completion. */
export const installShellCompletion = () =>
  runCompletion(["--install", "-y"], {
    done: "Brantlix completion installed to shell profile",
    exited: "Brantlix completion install exited with code",
  }).catch(error => logger.warn("Failed to install completion to shell profile:", error))

async function runCompletion(args: string[], logTexts: { done: string; exited: string }): Promise<void> {
  if (!existsSync(getBrantlixEntryScript())) return
  const child = await startGatewayCommand(["completion", ...args], { BRANTLIX_EMBEDDED_IN: "Tessro" })
  child.stdout?.resume()
  child.stderr?.resume()
  // Rejects if the process can't start.
  const [code] = await once(child, "exit")
  if (code === 0) logger.info(logTexts.done)
  else logger.warn(`${logTexts.exited} ${code}`)
}
