import { version } from "../core/version.ts"

type Command = {
  /** The arguments, for the help text. */
  usage?: string
  help: string
  run(args: string[]): Promise<number> | number
}

// Imported on demand: the ACP child needs neither the server nor the features, and the first chat waits for its start.
const commands: Record<string, Command> = {
  gateway: {
    usage: "[--port <n>] [--token <text>]",
    help: "run the gateway (port 0: any free one)",
    run: async args => (await import("./gateway.ts")).gateway(args),
  },
  acp: {
    help: "speak ACP on standard input and output",
    run: async () => (await import("../acp/acp-server.ts")).acp(),
  },
  devices: {
    usage: "approve <request id> [--token <text>]",
    help: "let a waiting device connect",
    run: async args => (await import("./devices.ts")).devices(args),
  },
  doctor: {
    usage: "[--fix]",
    help: "check the configuration, or repair it",
    run: async args => (await import("./doctor.ts")).doctor(args),
  },
  completion: {
    usage: "[--write-state] [--install [-y]]",
    help: "let the shell complete these commands",
    run: async args => (await import("./completion.ts")).completion(args, Object.entries(commands)),
  },
}

const helpFlags = ["--help", "-h"]

const lineOf = (name: string, { usage }: Command) => [name, usage].filter(Boolean).join(" ")

function allCommands() {
  const lines = Object.entries(commands).map(([name, command]) => [lineOf(name, command), command.help])
  const width = Math.max(...lines.map(([line]) => line!.length)) + 3
  const listed = lines.map(([line, help]) => `  ${line!.padEnd(width)}${help}`)
  return `Usage: brantlix <command>\n\n${listed.join("\n")}\n  --version, --help`
}

/** Returns the exit code. */
async function run([name = "", ...args]: string[]): Promise<number> {
  if (name === "--version") return print(version)
  if (helpFlags.includes(name)) return print(allCommands())
  const command = Object.hasOwn(commands, name) ? commands[name] : undefined
  if (command && args.some(arg => helpFlags.includes(arg)))
    return print(`Usage: brantlix ${lineOf(name, command)}\n\n  ${command.help}`)
  if (command) return await command.run(args)
  console.error(allCommands())
  return 2
}

function print(text: string): number {
  console.log(text)
  return 0
}

/** Waits until a pipe has taken the whole output, which the exit would truncate. */
const allWritten = (stream: NodeJS.WriteStream) =>
  stream.writableLength ? new Promise(resolve => stream.write("", resolve)) : undefined

export async function main(args: string[]) {
  try {
    if (process.env.BRANTLIX_TEST_CONTROL)
      await (await import("../testing/control/apply-control.ts")).applyTestControl(args[0])
    const code = await run(args)
    await Promise.all([process.stdout, process.stderr].map(allWritten))
    process.exit(code)
  } catch (error) {
    console.error(error instanceof Error ? error.message : String(error))
    process.exit(1)
  }
}
