import { readFile } from "node:fs/promises"

/** Tells in a gateway's environment which application has started it. */
export const ownerVariable = "TESSRO_PID"

/**
 * One user may run several applications, each with a home folder of its own, and there is one port for all their
 * gateways. A gateway whose application has ended has another parent and belongs to nobody.
 */
export async function findOtherTessro(
  gatewayPids: string[],
): Promise<{ pid: string; home: string } | undefined> {
  for (const gatewayPid of gatewayPids) {
    const [environment, status] = await Promise.all(
      ["environ", "status"].map(file => readFile(`/proc/${gatewayPid}/${file}`, "utf8").catch(() => "")),
    )
    const variable = (name: string) =>
      environment!
        .split("\0")
        .find(entry => entry.startsWith(`${name}=`))
        ?.slice(name.length + 1)
    const pid = variable(ownerVariable)
    const parent = /^PPid:\s*(\d+)$/m.exec(status!)?.[1]
    if (pid && pid === parent && pid !== String(process.pid))
      return { pid, home: variable("HOME") ?? "unknown" }
  }
  return undefined
}
