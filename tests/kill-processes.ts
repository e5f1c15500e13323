import { readdirSync, readFileSync } from "node:fs"

const processes = {
  "the gateway": (command: string) => command.includes("brantlix.mjs") && !command.includes("\0acp\0"),
  "the agent's process": (command: string) => command.includes("brantlix.mjs\0acp\0"),
  everything: () => true,
}

export type ProcessName = keyof typeof processes

/** Those of the application with this home alone. */
export function killProcesses(home: string, name: ProcessName): void {
  for (const pid of readdirSync("/proc").filter(entry => /^\d+$/.test(entry))) {
    try {
      const isOurs = readFileSync(`/proc/${pid}/environ`, "utf8").split("\0").includes(`HOME=${home}`)
      if (isOurs && processes[name](readFileSync(`/proc/${pid}/cmdline`, "utf8"))) {
        process.kill(Number(pid), "SIGKILL")
      }
    } catch {
      // It has just ended.
    }
  }
}
