import { runProgram } from "./run-program.ts"

export const pythonVersion = "3.12"

/** Returns the path of Python, or undefined if uv finds none of this version. */
export async function findPython(
  uv: string,
  env = process.env,
  version = pythonVersion,
): Promise<string | undefined> {
  const { code, stdout } = await runProgram(uv, ["python", "find", version], { env })
  return code === 0 ? stdout.trim() : undefined
}
