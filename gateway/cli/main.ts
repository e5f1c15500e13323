import { version } from "../config/version.ts"
import { features } from "../features/index.ts"

type Command = (args: string[]) => Promise<number> | number

// Loaded when asked for: the ACP child and the doctor need not read the whole server.
const commands: Record<string, Command> = {
  gateway: async args => (await import("./gateway.ts")).gateway(args),
  acp: async () => (await import("../acp/child.ts")).acp(),
  devices: async args => (await import("./devices.ts")).devices(args),
  doctor: async args => (await import("./doctor.ts")).doctor(args),
  "--version": () => {
    console.log(version)
    return 0
  },
  "--help": () => {
    console.log(usage)
    return 0
  },
}

const usage = `Usage: brantlix <command>

  gateway --port <n> --token <text>   run the gateway (port 0: any free one)
  acp                                 speak ACP on standard input and output
  devices approve <request id>        let a waiting device connect
  doctor [--fix]                      check the configuration, or repair it
  --version, --help`

export async function main([name = "", ...args]: string[]) {
  const command =
    Object.hasOwn(commands, name) && commands[name]
      ? commands[name]
      : features.map(feature => feature.commands?.[name]).find(found => found)
  if (!command) {
    console.error(usage)
    process.exit(2)
  }
  try {
    process.exit(await command(args))
  } catch (error) {
    console.error(error instanceof Error ? error.message : String(error))
    process.exit(1)
  }
}
