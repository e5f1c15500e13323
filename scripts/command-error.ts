/** An error that the user has to fix. Only its message is printed, without a stack trace. */
export class CommandError extends Error {}

export async function runCommand(command: () => unknown): Promise<void> {
  try {
    await command()
  } catch (error) {
    console.error(error instanceof CommandError ? error.message : error)
    process.exit(1)
  }
}
