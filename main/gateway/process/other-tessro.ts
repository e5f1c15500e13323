import { readFile } from "node:fs/promises"

/** The variable in a gateway's environment that has the process id of the application that started it. */
export const ownerVariable = "TESSRO_PID"

/**
 * Finds another running application to which one of the gateways belongs. One user may run several applications, each
 * with its own home folder, but all their gateways use the same port. If a gateway's application has ended, the gateway
 * has another parent and belongs to nobody.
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
