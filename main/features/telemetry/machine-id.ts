import { createHash, randomUUID } from "node:crypto"
import { readFile } from "node:fs/promises"

const systemFiles = ["/etc/machine-id", "/var/lib/dbus/machine-id"]

/** Tells this machine from others. The system's own id would also tell other services which one it is. */
export async function readMachineId(): Promise<string> {
  for (const file of systemFiles) {
    const id = (await readFile(file, "utf8").catch(() => "")).trim()
    if (id) return createHash("sha256").update(`tessro${id}`).digest("hex")
  }
  return randomUUID()
}
