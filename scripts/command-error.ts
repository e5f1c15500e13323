/** An error that the user has to fix. Only its message is printed, without a stack trace. */
export class CommandError extends Error {}

/** Runs a command. If it throws, prints the error and ends the process with status 1. */
export async function runCommand(command: () => unknown): Promise<void> {
  try {
    await command()
  } catch (error) {
    console.error(error instanceof CommandError ? error.message : error)
    process.exit(1)
  }
}
